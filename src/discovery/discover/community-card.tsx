/** A community as one finds it: what it is like, how one gets in, and the way there. */
import { BadgeCheck } from "lucide-react";
import type { DiscoverCommunity } from "../../../contract/communities/discovery-records";
import { describeWith } from "../../application/readable-error";
import { useAppState } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { openCommunity } from "../../community/open-community";
import { formatMemberCount } from "../../i18n/numbers";
import { currentTexts, useText } from "../../i18n/text";
import { CommunityBand } from "./community-band";
import { useJoinOpenCommunity } from "./joining";
import "./community-card.css";

interface CommunityCardProps {
  community: DiscoverCommunity;
  onPreview: () => void;
  onTag: (tag: string) => void;
}

/**
 * Each card has its own action, shared by the button and the error banner, so a failed join is
 * reported on the card where it was tried. The large button opens the preview; the tags and the
 * way in lie outside it, because buttons can't be nested.
 */
export function CommunityCard({ community, onPreview, onTag }: CommunityCardProps) {
  const text = useText();
  const { id, name, description, photoRev, official, tags, memberCount, onlineCount } = community;
  const joined = useIsJoined(community);
  const action = useAction(describeJoining);
  // With nobody online the second entry is false and gets filtered out before joining, so no
  // separator is left dangling after the member count.
  const counts = [
    formatMemberCount(memberCount),
    onlineCount > 0 && text("discover_online", { n: onlineCount }),
  ];
  return (
    <li className="community-card">
      <button type="button" className="community-card-open" onClick={onPreview}>
        <CommunityBand {...community} />
        <span className="community-card-who">
          <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={48} />
          <strong dir="auto">{name}</strong>
          {official && <BadgeCheck size={18} role="img" aria-label={text("discover_official")} />}
        </span>
        <span className="community-card-text" dir="auto">
          {description}
        </span>
      </button>
      <ul className="community-card-tags" aria-label="Tags">
        {tags.map((tag) => (
          <li key={tag}>
            <button
              type="button"
              className="chip"
              aria-label={text("discover_tag_filter", { tag })}
              onClick={() => onTag(tag)}
            >
              {tag}
            </button>
          </li>
        ))}
      </ul>
      <div className="community-card-foot">
        <span>
          <span>{counts.filter(Boolean).join(" · ")}</span>
          <span>{text(joined ? "discover_joined" : howToJoin(community))}</span>
        </span>
        <WayButton {...{ community, joined, action, onPreview }} />
      </div>
      <ErrorBanner text={action.error} />
    </li>
  );
}

/** The user may have come in, or left, since the list was loaded. */
function useIsJoined({ id, joined }: DiscoverCommunity): boolean {
  // Once the state is synced, the user's own communities decide. Until then that list can't be
  // relied on to be complete, and the flag that came with the card is used.
  return useAppState(({ synced, orgs }) => (synced ? orgs.some((org) => org.id === id) : joined));
}

/**
 * Applications go before the policy: a community that is "open" but takes applications still reads
 * as one to apply to. The results are text keys, and WayButton compares against "discover_open",
 * so renaming that key means changing both places.
 */
function howToJoin({ applications, joinPolicy }: DiscoverCommunity) {
  if (applications) return "discover_apply";
  return joinPolicy === "open" ? "discover_open" : "discover_invite_only";
}

/**
 * Looks up the texts when the error is described, not when the module loads, so the message is in
 * the language of that moment.
 */
function describeJoining(error: unknown): string {
  return describeWith(currentTexts()("discover_join_failed"))(error);
}

interface WayButtonProps extends Pick<CommunityCardProps, "community" | "onPreview"> {
  joined: boolean;
  action: ReturnType<typeof useAction>;
}

/**
 * Offers one way at a time, the first that fits: wait, open, join, or look at the preview.
 * Communities that take applications or invitations end up at the preview, as there is no joining
 * them with one click.
 */
function WayButton({ community, joined, action, onPreview }: WayButtonProps) {
  const text = useText();
  const join = useJoinOpenCommunity();
  const { id, name } = community;
  // The accessible label adds the community's name, since the same short label is repeated on card
  // after card. The visible text stays short.
  const button = (label: string, onClick: () => void) => (
    <button
      type="button"
      className="button secondary small"
      aria-label={`${label} ${name}`}
      disabled={action.busy}
      onClick={onClick}
    >
      {label}
    </button>
  );
  // Has to come before the check of joined, which can turn true while the join is still running.
  // The button then stays disabled until the action is over.
  if (action.busy) return button(text("discover_joining"), () => {});
  if (joined) return button(text("discover_open_btn"), () => openCommunity(id));
  // Failures aren't handled here: they end up in action.error, which the card shows in its banner.
  if (howToJoin(community) === "discover_open") {
    return button(text("discover_join"), () => void action.run((left) => join(id, left)));
  }
  return button(text("discover_view"), onPreview);
}
