/*
 * The native event filter gets X11 events before Qt handles them, picks out requests for the drag
 * selection and lets the rest through. The requested atom becomes a name, which selects either the
 * list of types or one type's bytes. These go into a property of the requestor, and a notification
 * tells it the outcome.
 */
#include "platform/user/DragAnswers.h"

#include <QGuiApplication>

#include "platform/system/X11.h"

namespace {

std::string NameOf(xcb_connection_t* connection, xcb_atom_t atom) {
  const TX11Reply reply(xcb_get_atom_name_reply(connection, xcb_get_atom_name(connection, atom), nullptr));
  return reply ? std::string(xcb_get_atom_name_name(reply.get()),
                             static_cast<size_t>(xcb_get_atom_name_name_length(reply.get())))
               : std::string();
}

// X11 has names of its own for text.
QByteArray DataFor(const QMimeData& data, const std::string& target) {
  if (target == "UTF8_STRING") return data.text().toUtf8();
  if (target == "STRING") return data.text().toLatin1();
  return data.data(QString::fromStdString(target));
}

QByteArray ListOfTargets(xcb_connection_t* connection, const QMimeData& data) {
  QByteArray list;
  const auto add = [&](const std::string& name) {
    const xcb_atom_t atom = X11Atom(connection, name);
    list.append(reinterpret_cast<const char*>(&atom), sizeof atom);
  };
  if (data.hasText()) add("UTF8_STRING");
  for (const QString& type : data.formats()) add(type.toStdString());
  return list;
}

}  // namespace

DragAnswers::DragAnswers(const QMimeData* data) : data_(data) { qGuiApp->installNativeEventFilter(this); }

bool DragAnswers::nativeEventFilter(const QByteArray& type, void* message, qintptr*) {
  const auto* request = static_cast<const xcb_selection_request_event_t*>(message);
  // The top bit of response_type only marks events that another client sent, so it is masked off.
  // Once the mime data are destroyed data_ is null, and requests go on to Qt.
  if (!data_ || type != "xcb_generic_event_t" || (request->response_type & 0x7F) != XCB_SELECTION_REQUEST) return false;
  xcb_connection_t* connection = X11Connection();
  if (request->selection != X11Atom(connection, "XdndSelection")) return false;
  const std::string target = NameOf(connection, request->target);
  const bool wantsList = target == "TARGETS";
  const QByteArray bytes = wantsList ? ListOfTargets(connection, *data_) : DataFor(*data_, target);
  // The property stays zero unless data are written below; a notification without a property means
  // refusal.
  xcb_selection_notify_event_t answer{};
  answer.response_type = XCB_SELECTION_NOTIFY;
  answer.requestor = request->requestor;
  answer.selection = request->selection;
  answer.target = request->target;
  // The limit counts units of four bytes: 65535 units less the 24-byte header leave 262116 bytes.
  // Larger data are refused.
  const uint64_t most = 4ull * xcb_get_maximum_request_length(connection) - sizeof(xcb_change_property_request_t);
  if (!bytes.isEmpty() && static_cast<uint64_t>(bytes.size()) <= most) {
    const uint8_t bits = wantsList ? 32 : 8;
    answer.property = request->property;
    // The length is in elements: 12 bytes are 3 atoms, but 12 characters of text.
    xcb_change_property(connection, XCB_PROP_MODE_REPLACE, request->requestor, request->property,
                        wantsList ? xcb_atom_t{XCB_ATOM_ATOM} : request->target, bits,
                        static_cast<uint32_t>(bytes.size()) * 8 / bits, bytes.data());
  }
  xcb_send_event(connection, 0, request->requestor, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&answer));
  xcb_flush(connection);
  return true;
}
