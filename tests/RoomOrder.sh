#!/usr/bin/env bash
# A room includes its own headers and those of the rooms before it. The headers that lie in ui/ itself name commands and
# help topics; they stand in front of the document window. The framework knows nothing of documents.
cd "$(dirname "$0")/.." || exit
rooms=(platform foundation ui/framework document editing formats proofing ui ui/docwindow commands ui/dialogs ui/board shell)
grep -rnE --include='*.cpp' --include='*.h' '^#include "' platform foundation document editing formats proofing ui commands shell |
  awk -F'[:"]' -v rooms="${rooms[*]}" '
    function room(path, parts) {
      split(path, parts, "/")
      return (parts[1] "/" parts[2]) in rank ? parts[1] "/" parts[2] : parts[1]
    }
    BEGIN { for (i = split(rooms, names, " "); i > 0; i--) rank[names[i]] = i }
    { from = room($1); to = room($4) }
    !(to in rank) || rank[to] > rank[from] || (to == "ui/framework" && from != to && rank[from] < rank["ui"]) {
      print $1 ":" $2 ": " from " must not include " $4
      failed = 1
    }
    END { exit failed }'
