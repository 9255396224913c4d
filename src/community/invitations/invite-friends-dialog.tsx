/** Brings people into a community: those whom the user knows directly, all others by a link. */
import { useCallback, useMemo, useState } from "react";
import { entryOf } from "../../../contract/reading/entry-of";
import { activeDirectConversations } from "../../application/lists/conversation-lists";
import { otherDmMember } from "../../application/lists/conversation-names";
import { errorMessageOr } from "../../application/readable-error";
import type { AppState } from "../../application/state/app-state";
import {
  shallowEqual,
  useAppState,
  useEngine,
  useServerFeature,
} from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import type { ChoiceGroup } from "../../application/ui/lists/choice-kinds";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import type { ChoiceEffect } from "../../application/ui/lists/choices";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { NO_STRANGER_FOUND, PERSON, type Person, peopleGroup, useEverybody } from "../pickers/person-choice";
import { type AddOutcome, addMembersDirectly } from "./invitations-api";
import { InvitePanel, QuickInviteBox } from "./invite-links";
import "./invite-friends-dialog.css";

const SHORTEST_SEARCH = 2;

interface InviteFriendsDialogProps {
  orgId: string;
  onClose: () => void;
}

type Progress = AddOutcome | "adding";

export default function InviteFriendsDialog({ orgId, onClose }: InviteFriendsDialogProps) {
  const engine = useEngine();
  const ownId = engine.device.userId;
  const name = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.name ?? "");
  const withPanel = useServerFeature(COMMUNITY_ADMIN_FEATURES.settings);
  const [progress, setProgress] = useState<Readonly<Record<string, Progress>>>({});
  const [error, setError] = useState<string | null>(null);
  // Whoever writes meanwhile moves nobody under the hand that chooses.
  const [local] = useState(() => engine.state.get().local);
  const acquaintances = useAppState((state) => peopleWrittenTo({ ...state, local }, ownId), shallowEqual);
  const start = useMemo(() => titled("People you message", peopleGroup(acquaintances)), [acquaintances]);
  const everybody = useEverybody();
  const find = useCallback(
    async (words: string) =>
      words.length < SHORTEST_SEARCH ? start : titled("People found", await everybody(words)),
    [start, everybody],
  );

  const setOutcome = (userId: string, outcome?: Progress) =>
    setProgress(({ [userId]: _, ...others }) => (outcome ? { ...others, [userId]: outcome } : others));
  const invite = async ({ id, displayName }: Person) => {
    setError(null);
    setOutcome(id, "adding");
    try {
      const [result] = await addMembersDirectly(engine, orgId, [id]);
      setOutcome(id, result?.outcome ?? "not_available");
    } catch (failure) {
      setOutcome(id);
      setError(errorMessageOr(failure, `Couldn't add ${displayName}. Try again.`));
    }
  };
  return (
    <ModalDialog title={`Invite friends to ${name}`} onClose={onClose}>
      <div className="invite-friends-dialog">
        <ChoiceList
          {...PERSON}
          label="People"
          searchLabel="Search for friends"
          from={find}
          start={start}
          isOffered={({ id }) => id !== ownId}
          empty={(words) =>
            words.length < SHORTEST_SEARCH ? "Search by name or @username." : NO_STRANGER_FOUND
          }
          error={error}
          effect={({ id }) => EFFECTS[entryOf(progress, id) ?? "none"]}
          onPick={(person) => !entryOf(progress, person.id) && void invite(person)}
        />
        <section aria-label="Invitation link">
          <p className="field-label">Or, send a community invite link to a friend</p>
          {withPanel ? <InvitePanel orgId={orgId} /> : <QuickInviteBox orgId={orgId} />}
        </section>
      </div>
    </ModalDialog>
  );
}

function titled(title: string, groups: readonly ChoiceGroup<Person>[]): ChoiceGroup<Person>[] {
  return groups.map((group) => ({ ...group, title }));
}

/** Whoever was written to last comes first. */
function peopleWrittenTo(state: AppState, ownId: string): readonly Person[] {
  return activeDirectConversations(state)
    .flatMap((conversation) => otherDmMember(conversation, ownId) ?? [])
    .map((person) => state.users[person.id] ?? person);
}

const EFFECTS: Readonly<Record<Progress | "none", ChoiceEffect>> = {
  none: { text: "Invite", state: "offered" },
  adding: { text: "Adding…", state: "offered" },
  added: { text: "Added", state: "done" },
  already_member: { text: "Already a member", state: "none" },
  not_available: { text: "Send them the link below", state: "none" },
};
