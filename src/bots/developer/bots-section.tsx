/*
 * Shows the user's bots in a settings card, with a form for a new one and a BotItem for each that
 * exists. The list and the highest number allowed come from the server together, and changes are
 * followed by a reload. Tokens from making a bot and from replacing one go to the same holder,
 * which shows them with the id of their bot. Steps that lead to another token pass through
 * beforeAnother first.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { OneTimeSecretBox } from "../../application/ui/copy";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner, submitForm } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { Card } from "../../application/ui/settings/settings-card";
import { useShownSecret } from "../../application/ui/shown-secret";
import { SkeletonRows } from "../../application/ui/skeleton";
import { BotItem, LONGEST_BOT_NAME } from "./bot-item";
import { BotsHowTo } from "./bots-how-to";
import { botCreateErrorText, createDeveloperBot, listDeveloperBots } from "./developer-api";
import "./developer.css";

export function BotsSection({ apiOrigin }: { apiOrigin: string }) {
  const engine = useEngine();
  const own = useOnlineData(() => listDeveloperBots(engine), [engine]);
  // Only for making a bot, with error texts of its own. Each BotItem has a separate action, so
  // work on one bot doesn't block this form.
  const making = useAction(botCreateErrorText);
  const [isMaking, setMaking] = useState(false);
  // Lives here and not in the form, so a name typed before Cancel is still there when the form
  // opens again.
  const [name, setName] = useState("");
  const secret = useShownSecret();
  // Until the list has loaded there are no bots and the limit is 0. With a limit of 5, the fifth
  // bot makes the title 5/5 and disables "New bot".
  const { bots = [], limit = 0 } = own.data ?? {};
  const make = () => {
    // A blank name ends here without a message; the submit button is disabled for it as well.
    if (!name.trim()) return;
    void making.run(async () => {
      const { bot, token } = await createDeveloperBot(engine, name);
      // The token comes with the answer to making the bot, so it is put on show before the form is
      // closed.
      secret.show({ ownerId: bot.id, title: `${bot.displayName}'s token`, secret: token });
      // Reached only after success. Without it the next form would open with the name of the bot
      // just made; after a failure the name stays for another try.
      setName("");
      setMaking(false);
      // Brings the new bot into the list and the count, as nothing is added by hand.
      own.reload();
    });
  };
  // Needs own.data as well as room under the limit, because neither number is known before
  // loading. The form opens once beforeAnother runs the step.
  const openForm = (
    <button
      type="button"
      className="button small"
      disabled={!own.data || bots.length >= limit}
      onClick={() => secret.beforeAnother(() => setMaking(true))}
    >
      <Plus size={14} aria-hidden /> New bot
    </button>
  );
  return (
    <Card
      title={own.data ? `Bots · ${bots.length}/${limit}` : "Bots"}
      sub="A bot is an account of its own that your code runs: it posts in channels and answers slash commands. It can't sign in to the app."
      actions={openForm}
    >
      {secret.shown && <OneTimeSecretBox {...secret.shown} {...secret.box} />}
      {secret.question}
      {isMaking && (
        <form
          className="developer-form"
          aria-label="New bot"
          noValidate
          onSubmit={(event) => submitForm(event, make)}
        >
          <NameField
            label="Bot name"
            first
            dir="auto"
            maxLength={LONGEST_BOT_NAME}
            value={name}
            onValue={setName}
          />
          <div className="developer-form-buttons">
            <button type="button" className="button plain small" onClick={() => setMaking(false)}>
              Cancel
            </button>
            <button type="submit" className="button small" disabled={making.busy || !name.trim()}>
              {making.busy ? "Making…" : "Make bot"}
            </button>
          </div>
        </form>
      )}
      <ErrorBanner text={making.error ?? own.error} />
      {own.loading && !own.data && <SkeletonRows of="people" />}
      {own.data && bots.length === 0 && !isMaking && (
        <p className="faint">No bots yet. Make one to try the bot API.</p>
      )}
      {bots.map((bot) => (
        <BotItem
          key={bot.id}
          bot={bot}
          onChanged={own.reload}
          onDeleted={() => {
            // Names the deleted bot, so that its token doesn't stay on show while one of another
            // bot may.
            secret.forget(bot.id);
            own.reload();
          }}
          beforeSecret={(begin) => secret.beforeAnother(begin, bot.id)}
          onSecret={(token) =>
            secret.show({ ownerId: bot.id, title: `${bot.displayName}'s new token`, secret: token })
          }
        />
      ))}
      <BotsHowTo apiOrigin={apiOrigin} />
    </Card>
  );
}
