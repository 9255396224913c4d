/** One of the user's own bots. */
import { type FormEvent, useState } from "react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import { CopyButton } from "../../application/ui/copy";
import { ErrorBanner } from "../../application/ui/forms";
import { formatTimeAgo } from "../../i18n/dates";
import { BotRow, commandsText, communitiesText } from "../bot-row";
import { useQuestion } from "../question";
import { BotListingEditor } from "./bot-listing-editor";
import {
  type DeveloperBot,
  deleteDeveloperBot,
  resetDeveloperBotToken,
  updateDeveloperBot,
} from "./developer-api";

export const LONGEST_BOT_NAME = 80;

interface BotItemProps {
  bot: DeveloperBot;
  onChanged: () => void;
  onSecret: (token: string) => void;
}

export function BotItem({ bot, onChanged, onSecret }: BotItemProps) {
  const { id, displayName, username, public: isPublic, commands, communities, tokenRotatedAt } = bot;
  const engine = useEngine();
  const hasDirectory = useServerFeature("bot-directory");
  const { busy, error, run } = useAction();
  const { ask, ui } = useQuestion();
  const [typedName, setTypedName] = useState<string | null>(null);
  const facts = [
    `@${username}`,
    commandsText(commands),
    `in ${communitiesText(communities)}`,
    `token from ${formatTimeAgo(tokenRotatedAt)}`,
  ];
  const change = (changes: Parameters<typeof updateDeveloperBot>[2]) =>
    run(async () => {
      await updateDeveloperBot(engine, id, changes);
      setTypedName(null);
      onChanged();
    });
  const rename = (event: FormEvent) => {
    event.preventDefault();
    const name = typedName?.trim();
    if (name) void change({ name });
  };
  const replaceToken = () => {
    const title = `Replace ${displayName}'s token?`;
    ask({ title, text: "The current one stops working at once.", confirm: "New token" }, () => {
      void run(async () => {
        onSecret((await resetDeveloperBotToken(engine, id)).token);
        onChanged();
      });
    });
  };
  const remove = () => {
    const text = 'It leaves every community, and what it sent shows as "Deleted account".';
    ask({ title: `Delete ${displayName}?`, text, confirm: "Delete", danger: true }, () => {
      void run(async () => {
        await deleteDeveloperBot(engine, id);
        onChanged();
      });
    });
  };
  return (
    <article className="developer-item" aria-label={displayName}>
      <BotRow name={displayName} facts={facts.join(" · ")}>
        <label className="developer-public">
          {isPublic ? "Public" : "Private"}
          <input
            type="checkbox"
            role="switch"
            className="switch"
            aria-label={`${displayName} is public`}
            aria-checked={isPublic}
            checked={isPublic}
            disabled={busy}
            onChange={() => void change({ public: !isPublic })}
          />
        </label>
      </BotRow>
      {typedName === null ? (
        <div className="developer-id">
          <span>Bot ID</span>
          <code>{id}</code>
          <CopyButton text={id} label={`Copy ${displayName}'s ID`} />
          <span className="developer-acts">
            <button type="button" className="button plain small" onClick={() => setTypedName(displayName)}>
              Rename
            </button>
            <button type="button" className="button plain small" disabled={busy} onClick={replaceToken}>
              New token
            </button>
            <button
              type="button"
              className="button plain small quiet-danger"
              disabled={busy}
              onClick={remove}
            >
              Delete
            </button>
          </span>
        </div>
      ) : (
        <form className="developer-rename" noValidate onSubmit={rename}>
          <input
            className="input"
            aria-label="Bot name"
            dir="auto"
            // biome-ignore lint/a11y/noAutofocus: whoever presses "Rename" came to type
            autoFocus
            maxLength={LONGEST_BOT_NAME}
            value={typedName}
            onChange={(event) => setTypedName(event.target.value)}
          />
          <button type="submit" className="button small" disabled={busy || !typedName.trim()}>
            Save
          </button>
          <button type="button" className="button plain small" onClick={() => setTypedName(null)}>
            Cancel
          </button>
        </form>
      )}
      <p className="faint">
        {isPublic
          ? "Anyone who can edit a community can add it with its ID."
          : "Only you can add it: open a community you can edit, then Community settings › Bots, and paste its ID."}
      </p>
      <ErrorBanner text={error} />
      {hasDirectory && <BotListingEditor botId={id} botName={displayName} isPublic={isPublic} />}
      {ui}
    </article>
  );
}
