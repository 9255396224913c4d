import { Archive } from "lucide-react";
import { useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { routePath } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { type Action, useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { goThere } from "../../application/ui/keys/message-boxes";
import { formatMemberCount } from "../../i18n/numbers";
import { archiveQuestion } from "./archive-question";
import {
  accessKindsFor,
  accessOfKind,
  type ChannelAccess,
  ChannelAccessIcon,
  channelAccessOf,
} from "./channel-access";
import { isPrivateChannel } from "./channel-kinds";
import { type ChannelChanges, joinCommunityChannel, updateChannel } from "./channels-api";
import { CloseChannelDialog } from "./close-channel-dialog";
import { OpenChannelDialog } from "./open-channel-dialog";

interface CommunityChannelRowProps {
  channel: Conversation;
  onChanged: () => void;
}

export function CommunityChannelRow({ channel, onChanged }: CommunityChannelRowProps) {
  const engine = useEngine();
  const action = useAction();
  const { ask, ui: question } = useQuestion();
  const { id, scopeName, memberCount, topic, archived, canManage, canManageAccess } = channel;
  const name = channel.name ?? "channel";
  const change = (changes: ChannelChanges) =>
    void action.run(async () => {
      await updateChannel(engine, id, changes);
      onChanged();
      if (changes.archived) {
        engine.notice("info", `#${name} is archived. You can restore it under "Archived channels".`);
      }
    });
  const archive = () => {
    const warning = archiveQuestion(engine.state.get(), id, name);
    const act = () => change({ archived: true });
    if (warning) ask(warning, act);
    else act();
  };
  return (
    <div className="channels-page-row">
      <ChannelAccessIcon {...channel} size={18} />
      <span className="two-lines">
        <ChannelName channel={channel} name={name} action={action} />
        <small>
          <Facts of={[scopeName ?? wholeText(channel), formatMemberCount(memberCount), topic]} />
        </small>
      </span>
      <span className="channels-page-controls">
        {canManageAccess && !archived ? (
          <AccessChoice
            channel={channel}
            name={name}
            action={action}
            onChoose={(kind) =>
              change({ kind, ...(channel.closed && kind !== "PRIVATE" && { closed: false }) })
            }
          />
        ) : (
          <span className="tag">{channelAccessOf(channel).label}</span>
        )}
        {canManage && archived && (
          <button
            type="button"
            className="button secondary small"
            aria-label={`Restore ${name}`}
            disabled={action.busy}
            onClick={() => change({ archived: false })}
          >
            Restore
          </button>
        )}
        {canManage && !archived && (
          <button
            type="button"
            className="icon-button"
            aria-label={`Archive ${name}`}
            title="Archive"
            disabled={action.busy}
            onClick={archive}
          >
            <Archive size={18} aria-hidden />
          </button>
        )}
      </span>
      <ErrorBanner text={action.error} />
      {question}
    </div>
  );
}

function wholeText(channel: Conversation): string | null {
  return isPrivateChannel(channel) ? null : "Whole community";
}

interface ChannelNameProps {
  channel: Conversation;
  name: string;
  action: Action;
}

function ChannelName({ channel, name, action }: ChannelNameProps) {
  const engine = useEngine();
  const { id, joined, archived } = channel;
  const route = { section: "home", conversationId: id } as const;
  if (archived) return <strong dir="auto">{name}</strong>;
  if (joined) {
    return (
      <strong>
        <a href={routePath(route)} dir="auto">
          {name}
        </a>
      </strong>
    );
  }
  const open = () =>
    void action.run(() =>
      goThere(async (goTo) => {
        await joinCommunityChannel(engine, id);
        goTo(route);
      }),
    );
  return (
    <strong>
      <button
        type="button"
        className="link-button"
        title="Join and open"
        disabled={action.busy}
        onClick={open}
        dir="auto"
      >
        {name}
      </button>
    </strong>
  );
}

interface AccessChoiceProps extends ChannelNameProps {
  onChoose: (kind: ChannelAccess["value"]) => void;
}

function AccessChoice({ channel, name, action, onChoose }: AccessChoiceProps) {
  /** What was chosen, and needs a word first. */
  const [asked, setAsked] = useState<ChannelAccess | null>(null);
  /** Shows until the list has come again. */
  const [chosen, setChosen] = useState<{ access: ChannelAccess; instead: Conversation } | null>(null);
  const isOnItsWay = chosen?.instead === channel && action.error === null;
  const access = isOnItsWay ? chosen.access : channelAccessOf(channel);
  const take = (next: ChannelAccess) => {
    setAsked(null);
    setChosen({ access: next, instead: channel });
    onChoose(next.value);
  };
  const choose = (value: string) => {
    const next = accessOfKind(value);
    // In a closed list an arrow key alone chooses: what was private would be open, and people would lose what was open.
    if ([access.value, value].includes("PRIVATE")) setAsked(next);
    else take(next);
  };
  return (
    <>
      <select
        className="select"
        aria-label={`Access for ${name}`}
        title={access.help}
        value={access.value}
        disabled={action.busy}
        onChange={(event) => choose(event.target.value)}
      >
        {accessKindsFor(channel).map(({ value, label }) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      {asked?.value === "PRIVATE" && (
        <CloseChannelDialog channel={channel} onClose={() => setAsked(null)} onConfirm={() => take(asked)} />
      )}
      {asked && asked.value !== "PRIVATE" && (
        <OpenChannelDialog name={`#${name}`} onClose={() => setAsked(null)} onConfirm={() => take(asked)} />
      )}
    </>
  );
}
