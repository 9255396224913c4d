/*
 * Shows a meeting's fields in a dialog and saves what the user changes. The draft is read from the
 * newest known record of the meeting, the fields write into that draft, and its problems are
 * worked out anew with each render. A save that succeeds reloads the community's list and then
 * closes the dialog.
 */
import type { MeetingRecord } from "../../../contract/communities/meeting-records";
import { validateMeetingForm } from "../../application/meetings/meeting-form";
import { fetchMeeting, updateMeeting } from "../../application/meetings/meetings-api";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { useDraft } from "../../application/ui/settings/use-draft";
import { knownMeetings, reloadMeetings } from "./known-meetings";
import { draftOf, fieldsOf, type MeetingDraft, startOf } from "./meeting-draft";
import { Problems, RoomField, WhatAndWhenFields } from "./meeting-fields";
import { useMeetingWords } from "./meeting-words";

/**
 * The type asks for a name for each field of the draft, so a new field without one doesn't
 * compile.
 */
const NAMES: Readonly<Record<keyof MeetingDraft, string>> = {
  title: "Title",
  date: "Date",
  time: "Time",
  minutes: "Length",
  repeat: "Repeats",
  notes: "Notes",
  invited: "Invite",
  roomId: "Voice room",
};

interface EditMeetingDialogProps {
  meeting: MeetingRecord;
  onClose: () => void;
}

export function EditMeetingDialog({ meeting: opened, onClose }: EditMeetingDialogProps) {
  const engine = useEngine();
  // What somebody else changes meanwhile shows at once.
  const { value: known } = useServed(knownMeetings, opened.orgId);
  // The opened record stands in while the list isn't there, or no longer holds this meeting.
  const meeting = known?.find(({ id }) => id === opened.id) ?? opened;
  const words = useMeetingWords();
  const withRepeat = useServerFeature("event-repeat");
  const { orgId, timeZone } = meeting;
  const draft = useDraft<MeetingRecord, MeetingDraft>({
    stored: meeting,
    read: draftOf,
    load: () => fetchMeeting(engine, meeting.id),
    save: async (value, base) => {
      // With an untouched date and time startOf returns the start in base. The fallback is for a
      // date and time that make no moment.
      const startsAt = startOf(value, timeZone, base) ?? base.startsAt;
      const saved = await updateMeeting(engine, base, fieldsOf(value, { startsAt, timeZone, withRepeat }));
      // Reached only after the update has succeeded: if it throws, the dialog stays open with the
      // draft in it.
      reloadMeetings(engine, orgId);
      onClose();
      return saved;
    },
  });
  const problems = validateMeetingForm({ ...draft.value, timeZone }, Date.now());
  const fields = { orgId, draft: draft.value, change: draft.change, meeting };
  return (
    <ModalDialog title={words.edit} width="min(560px, 100%)" onClose={onClose}>
      <DraftForm draft={draft} names={NAMES} problem={problems.length > 0 ? "" : null}>
        <WhatAndWhenFields {...fields} timeZone={timeZone} />
        <RoomField {...fields} />
        <Problems problems={problems} />
      </DraftForm>
    </ModalDialog>
  );
}
