/**
 * What the areas of the app do on the account's live side. An area that wants to hear of the service's frames, or of the
 * account's start, has its row here; frames reach the rows in this order.
 */
import { FIRST_KEY_BACKUP } from "../application/account/keys/first-key-backup";
import { CALL_LOG } from "../application/engine/call-log";
import { CHANGE_NOTICES } from "../application/engine/connection/change-notices";
import { PEOPLE } from "../application/engine/connection/people";
import { PLACES } from "../application/engine/connection/places";
import { REFRESHING } from "../application/engine/connection/refresh";
import { TRUSTED_KEYS } from "../application/engine/connection/trusted-keys";
import { TYPING } from "../application/engine/connection/typing";
import { CONVERSATIONS } from "../application/engine/conversations";
import type { EngineArea } from "../application/engine/engine";
import { OUTBOX } from "../application/engine/messages/outbox";
import { RECEIVING } from "../application/engine/messages/receive";
import { REFUSED_CHANGES } from "../application/engine/messages/refused-change";
import { WAITING } from "../application/engine/messages/waiting";
import { WINDOWS } from "../application/engine/messages/windows";
import { SUMMARIES } from "../application/engine/reading/summary-sync";
import { HISTORY } from "../application/history/live-history";
import { RECENT_SEARCHES } from "../application/lists/recent-searches";
import { MEETINGS } from "../application/meetings/meeting-notices";
import { OWN_PLACES } from "../application/navigation/community-places";
import { CHIME_AREA } from "../application/notifications/chime";
import { CLICKED_NOTICES } from "../application/notifications/open-notice";
import { PUSH } from "../application/notifications/push";
import { PREFERENCES } from "../application/preferences/workspace-prefs-sync";
import { REMINDERS } from "../application/reminders/live-reminders";
import { CALLS } from "../calls/live-calls";
import { COMMUNITY_CHANNELS } from "../community/channels/channel-lists";
import { EMOJI_PREFS } from "../expressions/emoji/emoji-prefs";
import { EXPRESSIONS } from "../expressions/library/expression-caches";
import { TRANSFERS } from "../media/transfers/transfer-manager";
import { VOICE_PLAYBACK } from "../media/voice/voice-playback";
import { BLOCKS } from "../people/block-changes";
import { CONNECTIONS } from "../people/friends/known-connections";

export const AREAS: readonly EngineArea[] = [
  OWN_PLACES,
  RECENT_SEARCHES,
  EMOJI_PREFS,
  WAITING,
  REFRESHING,
  PLACES,
  CONVERSATIONS,
  PEOPLE,
  TRUSTED_KEYS,
  WINDOWS,
  SUMMARIES,
  OUTBOX,
  REFUSED_CHANGES,
  RECEIVING,
  TYPING,
  // A call rings before it is written down.
  CALLS,
  CALL_LOG,
  CHANGE_NOTICES,
  MEETINGS,
  CHIME_AREA,
  PUSH,
  CLICKED_NOTICES,
  HISTORY,
  FIRST_KEY_BACKUP,
  PREFERENCES,
  REMINDERS,
  COMMUNITY_CHANNELS,
  CONNECTIONS,
  BLOCKS,
  EXPRESSIONS,
  TRANSFERS,
  VOICE_PLAYBACK,
];
