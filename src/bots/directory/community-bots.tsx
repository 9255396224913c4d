/** The bots in a community that somebody else has made, and the ways to get more. */
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { UserPhotoAvatar } from "../../application/ui/pictures/user-photos";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import { invalidateMemberDisplay } from "../../community/members/member-display";
import { memberLists } from "../../community/members/member-lists";
import type { OrgDetail } from "../../community/org-records";
import { BotRow } from "../bot-row";
import { AddBotCard } from "./add-bot-card";
import { BotDirectoryCard } from "./bot-directory-card";
import { uninstallBot } from "./bots-api";

/**
 * Shows a community's bots with the ways to add and remove them: a card to add one, a directory
 * card when the server has the "bot-directory" feature, and a list with a Remove button on each
 * row. The list has no store of its own: it is the community's member list narrowed to the bots.
 * Adding by either card and removing both end in the same reload, which invalidates the member
 * display of this community. A removal starts from a confirmed question, and all rows share one
 * action, so one removal in progress disables every Remove button.
 */
export function CommunityBots({ detail: { org } }: { detail: OrgDetail }) {
  const engine = useEngine();
  const hasDirectory = useServerFeature("bot-directory");
  const action = useAction();
  const { ask, ui } = useQuestion();
  const here = useServedData(memberLists, org.id);
  // Empty until the member list has arrived. Until then the title counts 0 and the directory card
  // is told that nothing is installed.
  const bots = here.data?.filter(({ bot }) => bot) ?? [];
  const reload = () => invalidateMemberDisplay(engine, org.id);
  // Asks first and hands over the removal as a callback, so nothing is sent if the question is
  // dismissed. The name is used for the question alone; the request goes by id.
  const remove = (id: string, name: string) =>
    ask({ title: `Remove ${name} from ${org.name}?`, confirm: "Remove", danger: true }, () => {
      // Nobody awaits this promise, so a failed removal is shown by way of action.error in the
      // banner below.
      void action.run(async () => {
        await uninstallBot(engine, org.id, id);
        // Comes after the await on purpose: if the uninstall throws, this is skipped and the list
        // stays as it was.
        reload();
      });
    });
  // The dialog of the question is drawn from ui, so that has to stay in the tree for a removal to
  // be confirmed. The banner stays empty while there is no member data, and after that an error of
  // the list goes before one of a removal.
  return (
    <>
      <AddBotCard orgId={org.id} onAdded={reload} />
      {hasDirectory && (
        <BotDirectoryCard orgId={org.id} installed={new Set(bots.map(({ id }) => id))} onAdded={reload} />
      )}
      <Card
        title={`Bots here · ${bots.length}`}
        sub="Bots are members: give them roles to choose which channels they see and where they can post."
      >
        <ErrorBanner text={here.data ? (here.error ?? action.error) : null} />
        <Loaded from={here} shape={<SkeletonRows of="people" />}>
          {() =>
            bots.length === 0 ? (
              <p className="faint">No bots in this community yet.</p>
            ) : (
              <ul className="bot-row-list">
                {bots.map(({ id, displayName, username, avatarColor, photoRev }) => (
                  <li key={id}>
                    <BotRow
                      name={displayName}
                      picture={
                        photoRev !== null && (
                          <UserPhotoAvatar
                            userId={id}
                            name={displayName}
                            colorIndex={avatarColor}
                            photoRev={photoRev}
                            size={36}
                            decorative
                          />
                        )
                      }
                      facts={`@${username}`}
                    >
                      <button
                        type="button"
                        className="button plain small quiet-danger"
                        disabled={action.busy}
                        onClick={() => remove(id, displayName)}
                      >
                        Remove
                      </button>
                    </BotRow>
                  </li>
                ))}
              </ul>
            )
          }
        </Loaded>
      </Card>
      {ui}
    </>
  );
}
