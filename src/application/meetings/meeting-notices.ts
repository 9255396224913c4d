/** Says when meetings have changed, and calls those who take part when one begins. */
import { bumpRevision } from "../engine/connection/change-notices";
import type { Engine, EngineArea } from "../engine/engine";
import { isConversationMuted } from "../lists/conversation-lists";
import { areNoticesPaused, showMeetingNotice } from "../notifications/notices";
import { startingSoonNotice } from "./meeting-texts";
import { fetchMeeting } from "./meetings-api";

async function announceMeeting(engine: Engine, meetingId: string): Promise<void> {
  if (areNoticesPaused(engine)) return;
  // Without the meeting there is nothing to say, and the next change tells of it again.
  const meeting = await fetchMeeting(engine, meetingId).catch(() => null);
  const notice = meeting && startingSoonNotice(meeting);
  if (!notice || isRoomMuted(engine, notice.conversationId)) return;
  showMeetingNotice(notice.title, notice.body, notice.conversationId, engine.store.name);
}

function isRoomMuted({ state }: Engine, roomId: string | null): boolean {
  const room = roomId === null ? undefined : state.get().conversations[roomId];
  return room !== undefined && isConversationMuted(state.get(), room);
}

export const MEETINGS: EngineArea = {
  frames: {
    "meeting.updated": (engine) => bumpRevision(engine, "meetingsRev"),
    "meeting.soon": async (engine, { meetingId }) => {
      bumpRevision(engine, "meetingsRev");
      if (meetingId !== null) await announceMeeting(engine, meetingId);
    },
  },
};
