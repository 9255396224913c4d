/** Asks somebody into one of the user's communities, by a link in their direct conversation. */
import type { Org } from "../../../contract/communities/community-records";
import type { UserProfile } from "../../../contract/people/people-records";
import { openDirectConversation } from "../../application/engine/conversations";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { wayOut } from "../../application/ui/data/way-out";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import type { GoTo } from "../../application/ui/keys/message-boxes";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { invitableAmong } from "../../community/permissions/access";
import { communitiesToOffer, sendCommunityInvite } from "../connections";

interface InviteToCommunityDialogProps {
  /**
   * `profile` may be null; it goes into the choice of communities, while `userId` and `name`
   * suffice for the sending.
   */
  person: { userId: string; name: string; profile: UserProfile | null };
  /**
   * Runs when the dialog is closed without an invitation; `onDone` runs after one was sent.
   */
  onBack: () => void;
  onDone: () => void;
}

/**
 * Narrows the communities in two steps. `communitiesToOffer` picks candidates from what the app
 * already holds, then `invitableAmong` finds which of them are open to invitations, and the list
 * shows those that pass both.
 */
export function InviteToCommunityDialog({ person, onBack, onDone }: InviteToCommunityDialogProps) {
  const engine = useEngine();
  const offered = communitiesToOffer(
    useAppState((state) => state.orgs),
    person.profile,
  );
  const ids = offered.map(({ id }) => id);
  // `ids` is a new array on every render, so the joined string stands in as the dependency: ["a",
  // "b"] becomes "a,b" and stays equal until the candidates change. With the array itself the
  // dependency would differ on each render.
  const open = useOnlineData(() => invitableAmong(engine, ids), [engine, ids.join()]);
  const action = useAction();
  // The order matters: the conversation must exist before the link can be sent into it, and the
  // notice, `onDone` and the move to the conversation follow a successful sending. If either
  // request rejects, the rest is skipped and the dialog stays open, with `action.error` in the
  // banner.
  const invite = async ({ id, name }: Org, goTo: GoTo) => {
    const conversationId = await openDirectConversation(engine, person.userId);
    await sendCommunityInvite(engine, id, name, conversationId);
    engine.notice("info", `Invitation sent to ${person.name}`);
    onDone();
    goTo({ section: "dms", conversationId });
  };
  return (
    <ModalDialog title={`Invite ${person.name} to`} onClose={onBack}>
      <ErrorBanner text={action.error} />
      <Loaded from={open}>
        {(openIds) =>
          openIds.size === 0 ? (
            <p>You're not in a community you can invite them to.</p>
          ) : (
            <div>
              {offered
                .filter(({ id }) => openIds.has(id))
                .map((org) => (
                  <button
                    key={org.id}
                    type="button"
                    className="person-row"
                    disabled={action.busy}
                    onClick={() => void action.run((left) => wayOut(left, (goTo) => invite(org, goTo)))}
                  >
                    <CommunityAvatar orgId={org.id} name={org.name} photoRev={org.photoRev} />
                    <span className="list-row-name" dir="auto">
                      {org.name}
                    </span>
                  </button>
                ))}
              <p className="faint">The link works once, for 7 days, and goes to them in your DM.</p>
            </div>
          )
        }
      </Loaded>
    </ModalDialog>
  );
}
