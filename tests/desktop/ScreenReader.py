# Wakes the program's side of the desktop's accessibility bus as a screen reader does, and reads windows through it.
import sys
import time

import pyatspi
from gi.repository import Gio, GLib

bus = Gio.bus_get_sync(Gio.BusType.SESSION)
bus.call_sync('org.a11y.Bus', '/org/a11y/bus', 'org.freedesktop.DBus.Properties', 'Set',
              GLib.Variant('(ssv)', ('org.a11y.Status', 'IsEnabled', GLib.Variant('b', True))), None, 0, -1)


def describe(node):
    """Role, name and value of everything below."""
    try:
        text = node.queryText().getText(0, -1)
    except NotImplementedError:
        text = ''
    states = node.getState()
    marks = [name for name, state in (('focused', pyatspi.STATE_FOCUSED), ('selected', pyatspi.STATE_SELECTED))
             if states.contains(state)]
    yield ' | '.join([node.getRoleName(), node.name, text] + marks)
    for child in node:
        if child:
            yield from describe(child)


wanted = ['menu item | Fichier | ', 'menu item | Rechercher... | ', 'push button | Gras | ', 'dialog | Police | ',
          'text | Police : | Arial | focused', 'combo box | Type : | pas de soulignage',
          'list item | pas de soulignage |  | selected', 'text | Entre les caractères : | 0 pt', 'check box | Gras | ',
          'combo box | Police | Arial', 'push button | OK | ']
pyatspi.setTimeout(60000, 60000)  # a busy machine lets it wait
end = time.monotonic() + 300
missing, lines = wanted, []
while missing and time.monotonic() < end:
    try:
        lines = [line for program in pyatspi.Registry.getDesktop(0) if program for line in describe(program)]
    except GLib.GError:  # something has closed meanwhile
        continue
    missing = [line for line in wanted if line not in lines]
    time.sleep(0.2)
if missing:
    print('\n'.join(lines))
    sys.exit('Not told: ' + '; '.join(missing))
