/** Who has voted for what. */
import { UserRoundX } from "lucide-react";
import { useEffect, useState } from "react";
import type { PollDefinition } from "../../../contract/messages/message-payload";
import { ensureUsers } from "../../application/engine/connection/people";
import { countPollVoters, pollVoterList, tallyPollVotes } from "../../application/messages/rich/polls";
import type { RichContent } from "../../application/messages/rich-content";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useCommunityMemberDisplay } from "../../community/members/member-display";
import { pluralize } from "../../i18n/pluralize";
import { UserAvatar } from "../../people/look/user-avatar";
import { useMessagePlace } from "./message-place";

const PAGE = 50;

interface PollVotesDialogProps {
  rich: RichContent;
  poll: PollDefinition;
  onClose: () => void;
}

export function PollVotesDialog({ rich, poll, onClose }: PollVotesDialogProps) {
  const engine = useEngine();
  const { userId: ownId } = engine.device;
  const users = useAppState((state) => state.users);
  const ownName = useAppState((state) => state.me?.displayName);
  const { nicknames } = useCommunityMemberDisplay(useMessagePlace().orgId);
  const [answer, setAnswer] = useState("");
  const [most, setMost] = useState(PAGE);
  const nameOf = (id: string) =>
    nicknames.get(id) || (id === ownId ? ownName : users[id]?.displayName) || "Member";
  const voters = pollVoterList(rich, nameOf, answer || null);
  const shown = voters.slice(0, most);
  const wanted = shown.flatMap(({ userId }) => userId ?? []).join(" ");
  useEffect(() => {
    if (wanted) void ensureUsers(engine, wanted.split(" "));
  }, [engine, wanted]);

  const total = countPollVoters(rich);
  return (
    <ModalDialog
      title="Poll votes"
      onClose={onClose}
      footer={
        <button type="button" className="button" onClick={onClose}>
          Done
        </button>
      }
    >
      <div className="poll-votes">
        <strong dir="auto">{poll.question}</strong>
        <p>{pluralize(total, "person voted", "people voted")}</p>
        <select
          className="select"
          aria-label="Show voters for"
          value={answer}
          onChange={(event) => {
            setAnswer(event.target.value);
            setMost(PAGE);
          }}
        >
          <option value="">All answers</option>
          {tallyPollVotes(rich).map(({ id, text, votes }) => (
            <option key={id} value={id}>
              {text} ({votes})
            </option>
          ))}
        </select>
        {shown.length > 0 ? (
          <ul aria-label="People who voted">
            {shown.map(({ key, userId, name, choices }) => (
              <li key={key} className="person-row">
                {userId ? (
                  <UserAvatar
                    userId={userId}
                    name={name}
                    colorIndex={users[userId]?.avatarColor ?? 0}
                    photoRev={users[userId]?.photoRev}
                    size={34}
                  />
                ) : (
                  <UserRoundX size={34} strokeWidth={1.2} aria-hidden />
                )}
                <span className="two-lines">
                  <strong dir="auto">{name}</strong>
                  <small dir="auto">{choices.join(" · ")}</small>
                </span>
              </li>
            ))}
          </ul>
        ) : (
          <p>{answer ? "Nobody has voted for this answer yet." : "No votes yet. Be the first to vote."}</p>
        )}
        {voters.length > shown.length && (
          <button type="button" className="button secondary small" onClick={() => setMost(most + PAGE)}>
            Show more voters ({voters.length - shown.length})
          </button>
        )}
        <p className="faint">Hidden-name ballots appear as Anonymous voter.</p>
        {poll.multi && (
          <p className="faint">Each person counts once. They may choose more than one answer.</p>
        )}
      </div>
    </ModalDialog>
  );
}
