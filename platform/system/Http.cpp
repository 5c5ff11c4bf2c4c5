/*
 * Fetches an address with libcurl, on the calling thread. HttpGet makes one TTransfer: the
 * constructor sets the options, and Run drives curl while the request still wants to wait. Content
 * comes back through Receive, which has Begin check the status and announce start and length
 * before the first piece. A refused range has a result of its own; other failures are all Failed.
 */
#include "platform/Http.h"

#include <curl/curl.h>

#include "platform/system/Library.h"

namespace {

constexpr long ConnectSeconds = 20, StallSeconds = 30, MostRedirects = 10;
constexpr long StatusOk = 200, StatusPart = 206, StatusBadRange = 416;
constexpr int PollMilliseconds = 20;

#undef curl_easy_setopt
#undef curl_easy_getinfo
// The header may define two of these names as macros, which would garble the members; hence the
// #undef lines.
struct TCurl : TLibrary {
  TCurl() : TLibrary("libcurl.so.4") {}
  LIBRARY_FUNCTION(curl_easy_init);
  LIBRARY_FUNCTION(curl_easy_setopt);
  LIBRARY_FUNCTION(curl_easy_getinfo);
  LIBRARY_FUNCTION(curl_easy_header);
  LIBRARY_FUNCTION(curl_easy_cleanup);
  LIBRARY_FUNCTION(curl_multi_init);
  LIBRARY_FUNCTION(curl_multi_add_handle);
  LIBRARY_FUNCTION(curl_multi_remove_handle);
  LIBRARY_FUNCTION(curl_multi_perform);
  LIBRARY_FUNCTION(curl_multi_poll);
  LIBRARY_FUNCTION(curl_multi_info_read);
  LIBRARY_FUNCTION(curl_multi_cleanup);
};

const TCurl& Curl() {
  static const TCurl curl;
  return curl;
}

bool IsOwnMachine(std::string_view address) {
  constexpr std::string_view own = "http://127.0.0.1";
  if (!address.starts_with(own)) return false;
  // What is left between the address and the next slash must be nothing or a port: ":8080" passes,
  // ".example.org" doesn't.
  address = address.substr(own.size(), address.find('/', own.size()) - own.size());
  return address.empty() || (address[0] == ':' && address.find_first_not_of("0123456789", 1) == address.npos);
}

class TTransfer {
 public:
  explicit TTransfer(const THttpRequest& request) : request_(request) {
    const bool own = IsOwnMachine(request.Address);
    Set(CURLOPT_URL, request.Address.c_str());
    Set(CURLOPT_USERAGENT, "Traitement de texte Veltrano");
    Set(CURLOPT_PROTOCOLS_STR, request.Secure && !own ? "https" : "http,https");
    // Plain HTTP is allowed to the own machine, but a secure request can't be redirected to it.
    Set(CURLOPT_REDIR_PROTOCOLS_STR, request.Secure ? "https" : "http,https");
    if (own) Set(CURLOPT_PROXY, "");
    Set(CURLOPT_FOLLOWLOCATION, 1L);
    Set(CURLOPT_MAXREDIRS, MostRedirects);
    Set(CURLOPT_CONNECTTIMEOUT, ConnectSeconds);
    Set(CURLOPT_LOW_SPEED_LIMIT, 1L);
    Set(CURLOPT_LOW_SPEED_TIME, StallSeconds);
    Set(CURLOPT_TIMEOUT, long{request.MaxSeconds});
    // 500 becomes "500-", from that byte to the end. curl copies strings, so the temporary one may
    // go.
    if (request.From) Set(CURLOPT_RANGE, (std::to_string(request.From) + "-").c_str());
    Set(CURLOPT_WRITEDATA, this);
    // Returning less than was offered makes curl end the transfer with an error.
    Set(
        CURLOPT_WRITEFUNCTION, +[](char* data, size_t, size_t size, void* self) {
          return static_cast<TTransfer*>(self)->Receive({data, size}) ? size : 0;
        });
    Curl().curl_multi_add_handle(multi_, easy_);
  }
  ~TTransfer() {
    Curl().curl_multi_remove_handle(multi_, easy_);
    Curl().curl_easy_cleanup(easy_);
    Curl().curl_multi_cleanup(multi_);
  }

  THttpResult Run() {
    for (int running = 1; Curl().curl_multi_perform(multi_, &running) == CURLM_OK && running;) {
      if (!request_.Waiting()) return THttpResult::Failed;
      // Sleeps until something arrives, but at most 20 milliseconds, so that Waiting is asked
      // often.
      Curl().curl_multi_poll(multi_, nullptr, 0, PollMilliseconds, nullptr);
    }
    int left;
    const CURLMsg* end = Curl().curl_multi_info_read(multi_, &left);
    // Looked at first, since Begin refuses this status and the transfer would pass for failed.
    if (request_.From && Status() == StatusBadRange) return THttpResult::RangeRefused;
    // An empty answer never reaches Receive, so Begin is made up for here.
    return end && end->data.result == CURLE_OK && (begun_ || Begin()) ? THttpResult::Complete : THttpResult::Failed;
  }

 private:
  template <class TValue>
  void Set(CURLoption option, TValue value) {
    // The call stands first, so that one failed option doesn't keep later ones from being set.
    usable_ = Curl().curl_easy_setopt(easy_, option, value) == CURLE_OK && usable_;
  }

  long Status() const {
    long status = 0;
    Curl().curl_easy_getinfo(easy_, CURLINFO_RESPONSE_CODE, &status);
    return status;
  }

  bool Begin() {
    begun_ = true;
    // "bytes 500-999/1234" gives start 500 and length 1234. With "*" for the total only the start
    // is read, and the length stays -1, unknown. A server that ignores the range answers 200, and
    // the start is 0.
    curl_off_t start = 0, length = -1;
    curl_header* range;
    if (Status() == StatusOk) {
      Curl().curl_easy_getinfo(easy_, CURLINFO_CONTENT_LENGTH_DOWNLOAD_T, &length);
    } else if (Status() != StatusPart ||
               Curl().curl_easy_header(easy_, "Content-Range", 0, CURLH_HEADER, -1, &range) != CURLHE_OK ||
               std::sscanf(range->value, "bytes %18ld-%*d/%18ld", &start, &length) < 1) {
      return false;
    }
    return usable_ && request_.Begin(start, length);
  }

  bool Receive(std::string_view data) { return (begun_ || Begin()) && request_.Receive(data); }

  const THttpRequest& request_;
  CURL* const easy_ = Curl().curl_easy_init();
  CURLM* const multi_ = Curl().curl_multi_init();
  bool usable_ = true;  // the library knows every option: else the limits might not hold
  bool begun_ = false;
};

}  // namespace

THttpResult HttpGet(const THttpRequest& request) {
  // Unless every function was found, none is called.
  return Curl().IsWhole() ? TTransfer(request).Run() : THttpResult::Failed;
}
