/** One of the user's own bots. */
import { type FormEvent, useState } from "react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Switch } from "../../application/ui/forms/switch";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { BotRow } from "../bot-row";
import { BotListingEditor } from "./bot-listing-editor";
import {
  type DeveloperBot,
  deleteDeveloperBot,
  resetDeveloperBotToken,
  updateDeveloperBot,
} from "./developer-api";
import { OwnedId } from "./owned-id";

/**
 * BotsSection uses it as well, so a bot's name has the same limit when it is made and when it is
 * changed.
 */
export const LONGEST_BOT_NAME = 80;

interface BotItemProps {
  bot: DeveloperBot;
  onChanged: () => void;
  onDeleted: () => void;
  /** Another secret may have to be copied first. */
  beforeSecret: (begin: () => void) => void;
  onSecret: (token: string) => void;
}

/**
 * Shows one bot with its switch, its ID and actions, and its listing where the server has a
 * directory. The values come from the bot prop: a successful change calls back, the parent
 * reloads, and the new values arrive as props.
 */
export function BotItem({ bot, onChanged, onDeleted, beforeSecret, onSecret }: BotItemProps) {
  // The field public needs another name here, because modules run in strict mode, where that word
  // is reserved and can't name a variable.
  const { id, displayName, username, public: isPublic, commands, communities, tokenRotatedAt } = bot;
  const engine = useEngine();
  const hasDirectory = useServerFeature("bot-directory");
  // One action for the switch, renaming, the token and deletion. While one of them runs, busy
  // disables the controls that would send another request, and a failure of any shows in the one
  // banner.
  const { busy, error, run } = useAction();
  const { ask, ui } = useQuestion();
  const [isRenaming, setRenaming] = useState(false);
  const facts = [
    `@${username}`,
    pluralize(commands, "command"),
    `in ${pluralize(communities, "community", "communities")}`,
    `token from ${inText(formatTimeAgo(tokenRotatedAt))}`,
  ];
  // Serves both the switch, which sends only public, and the rename form, which sends only name.
  // The type is taken from the API function, so the two can't drift apart.
  const change = (changes: Parameters<typeof updateDeveloperBot>[2]) =>
    run(async () => {
      await updateDeveloperBot(engine, id, changes);
      // Asks whether the key is there, so flipping the switch while renaming leaves the rename
      // form open. A failed rename never gets here, and the typed name stays.
      if ("name" in changes) setRenaming(false);
      onChanged();
    });
  // Handed to beforeSecret, so the user is asked about replacing the token only after the parent
  // has let this begin.
  const replaceToken = () => {
    const title = `Replace ${displayName}'s token?`;
    ask({ title, text: "The current one stops working at once.", confirm: "New token" }, () => {
      void run(async () => {
        // The new token comes with this answer and is passed on at once without being kept here.
        // The reload then corrects "token from" in the facts.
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
        // Not onChanged, since the parent must also drop a token it may still be showing for this
        // bot.
        onDeleted();
      });
    });
  };
  return (
    <article className="developer-item" aria-label={displayName}>
      <BotRow name={displayName} facts={facts.join(" · ")}>
        <PublicSwitch
          name={displayName}
          on={isPublic}
          disabled={busy}
          onChange={() => void change({ public: !isPublic })}
        />
      </BotRow>
      {isRenaming ? (
        <RenameForm
          name={displayName}
          busy={busy}
          onSave={(name) => void change({ name })}
          onCancel={() => setRenaming(false)}
        />
      ) : (
        <OwnedId
          label="Bot ID"
          id={id}
          copyLabel={`Copy ${displayName}'s ID`}
          actions={[
            { label: "Rename", onClick: () => setRenaming(true) },
            { label: "New token", disabled: busy, onClick: () => beforeSecret(replaceToken) },
            { label: "Delete", danger: true, disabled: busy, onClick: remove },
          ]}
        />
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

interface PublicSwitchProps {
  name: string;
  on: boolean;
  disabled: boolean;
  /**
   * Passes no value: the caller works out the new state from the bot it has.
   */
  onChange: () => void;
}

/**
 * Keeps no state of its own. It goes on showing the old position until the reloaded bot arrives,
 * so a failed change leaves it where it was.
 */
function PublicSwitch({ name, on, disabled, onChange }: PublicSwitchProps) {
  return (
    <label className="developer-public">
      {on ? "Public" : "Private"}
      <Switch aria-label={`${name} is public`} disabled={disabled} on={on} onChange={onChange} />
    </label>
  );
}

interface RenameFormProps {
  name: string;
  busy: boolean;
  /**
   * Gets the name without spaces around it, and never a blank one.
   */
  onSave: (name: string) => void;
  onCancel: () => void;
}

/**
 * Mounted anew whenever renaming begins, so the field starts with the current name and Cancel
 * simply discards what was typed.
 */
function RenameForm({ name, busy, onSave, onCancel }: RenameFormProps) {
  const [typed, setTyped] = useState(name);
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // The same rule as on the button, kept in the handler too. "  Dice " is saved as "Dice"; a
    // name that hasn't changed is still sent.
    if (typed.trim()) onSave(typed.trim());
  };
  return (
    <form className="developer-rename" noValidate onSubmit={save}>
      <input
        className="input"
        aria-label="Bot name"
        dir="auto"
        // biome-ignore lint/a11y/noAutofocus: whoever presses "Rename" came to type
        autoFocus
        maxLength={LONGEST_BOT_NAME}
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <button type="submit" className="button small" disabled={busy || !typed.trim()}>
        Save
      </button>
      <button type="button" className="button plain small" onClick={onCancel}>
        Cancel
      </button>
    </form>
  );
}
