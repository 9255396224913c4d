/*
 * Adds a bot to a community in two steps: a typed id is looked up, and the bot found is shown with
 * a button that installs it. Looking and adding are separate actions with their own busy state and
 * error, and share one banner in which the error from looking comes first. A new look-up clears
 * what the last one found, so the button can't add a bot other than the one asked for last.
 */
import { Search } from "lucide-react";
import { type FormEvent, useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { pluralize } from "../../i18n/pluralize";
import { BotRow } from "../bot-row";
import { BOT_ID_PATTERN, fetchBot, installBot, type PublicBot } from "./bots-api";
import "./add-bot-card.css";

/**
 * The same length BOT_ID_PATTERN allows; the field counts spaces around the id too.
 */
const LONGEST_ID = 64;

interface AddBotCardProps {
  orgId: string;
  onAdded: () => void;
}

/** For a bot whose maker has told its id. */
export function AddBotCard({ orgId, onAdded }: AddBotCardProps) {
  const engine = useEngine();
  const looking = useAction();
  const adding = useAction();
  const [typed, setTyped] = useState("");
  const [found, setFound] = useState<PublicBot | null>(null);
  // Clears the bot found and the error from adding before anything else, so neither stands beside
  // an id they don't belong to.
  const lookUp = (event: FormEvent) => {
    event.preventDefault();
    const id = typed.trim();
    setFound(null);
    adding.setError(null);
    // Checked after trimming: " b2 " passes as "b2", while "no such.id" is stopped by its space
    // and its dot, and the message is shown in place of a look-up.
    const problem = BOT_ID_PATTERN.test(id)
      ? null
      : "A bot ID is letters, digits, - and _, as its maker copied it from Developer settings.";
    looking.submit(problem, async () => setFound(await fetchBot(engine, id)));
  };
  // Clearing the form and telling the parent come after the install, so if that fails the bot
  // stays on show for another try.
  const add = ({ id, displayName }: PublicBot) =>
    void adding.run(async () => {
      const isNew = await installBot(engine, orgId, id);
      setFound(null);
      setTyped("");
      onAdded();
      // Being there already is no failure: the form is emptied and the parent told all the same,
      // and only then do these words go to the banner.
      if (!isNew) looking.setError(`${displayName} is already here.`);
    });
  return (
    <Card
      title="Add a bot"
      sub="Ask the bot's maker for its ID. Only bots their makers made public can be added, unless it's your own."
    >
      <form className="add-bot-card" noValidate data-unmissed onSubmit={lookUp}>
        <input
          className="input"
          aria-label="Bot ID"
          placeholder="Bot ID"
          dir="ltr"
          autoComplete="off"
          spellCheck={false}
          maxLength={LONGEST_ID}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
        <button type="submit" className="button secondary" disabled={looking.busy || !typed.trim()}>
          <Search size={16} aria-hidden />
          {looking.busy ? "Looking…" : "Look up"}
        </button>
      </form>
      <ErrorBanner text={looking.error ?? adding.error} />
      {found && (
        <BotRow name={found.displayName} facts={factsOf(found)}>
          <button type="button" className="button small" disabled={adding.busy} onClick={() => add(found)}>
            {adding.busy ? "Adding…" : "Add to community"}
          </button>
        </BotRow>
      )}
    </Card>
  );
}

function factsOf({ username, owner, commands, public: isPublic }: PublicBot): string {
  const maker = owner && `made by @${owner.username}`;
  const facts = [`@${username}`, maker, pluralize(commands, "command"), isPublic ? "public" : "private"];
  return facts.filter(Boolean).join(" · ");
}
