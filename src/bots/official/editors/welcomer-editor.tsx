/** What newcomers are greeted with, and those who leave. */
import { Send } from "lucide-react";
import { useState } from "react";
import { OFFICIAL_BOT_LIMITS as LIMITS } from "../../../../contract/bots/official/bot-settings";
import { fillPlaceholders, GREETING_PLACEHOLDERS } from "../../../../contract/bots/official/bot-texts";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { AddButton } from "../../../application/ui/forms/add-button";
import { RemoveButton } from "../../../application/ui/forms/remove-button";
import { useRowKeys } from "../../../application/ui/settings/row-keys";
import { listCommunityChannelRows } from "../../../community/channels/channel-tree";
import { describeOfficialBotError } from "../bot-words";
import { testWelcomerBot } from "../official-bots-api";
import { BotSettingField, ChannelPicker, PlaceholderChips, TextLines } from "../setting-fields";
import type { BotCommunity, EditorProps } from "./editor";
import "./welcomer-editor.css";

/**
 * Two kinds of braces meet here: ${…} is filled in when the module loads, while {user}, {name},
 * {server} and {count} have no dollar sign and stay in the text as they are, for people to copy.
 */
const GREETING_HINT = `Up to ${LIMITS.welcomeMessage} characters. {user} mentions them, {name} is their name, {server} this community, {count} how many people are here.`;

/**
 * Takes its props whole because TestRow also needs enabled and isDirty. The greetings are edited
 * as a list that is replaced on each change and never altered in place.
 */
export function WelcomerSettingsEditor(props: EditorProps<"welcomer">) {
  const { settings, change, community } = props;
  // A goodbye of null means none: it is shown as "", and an emptied field is handed back as null.
  // Greetings differ: an empty one stays in the list as "", which is also how a new row starts.
  // The last remaining greeting has no remove button, so removing here can't empty the list.
  const { channelId, messages, goodbye } = settings;
  // The texts themselves can't be the row keys: two greetings may be equal, and a key that changed
  // with each letter would make React rebuild the field and lose the focus. Plain indexes would
  // shift when a row in the middle is removed.
  const keys = useRowKeys(messages);
  // with() gives a copy and leaves the old list alone: index 1 and "Hey" on ["Hi", "Bye"] give
  // ["Hi", "Hey"]. It throws for an index outside the list, so index must come from a row that is
  // there.
  const write = (index: number, text: string) => change({ messages: messages.with(index, text) });
  return (
    <>
      <BotSettingField label="Welcome channel">
        <ChannelPicker
          orgId={community.orgId}
          label="Welcome channel"
          value={channelId}
          none="Automatic (#general)"
          onChange={(id) => change({ channelId: id })}
        />
      </BotSettingField>
      <BotSettingField
        label={messages.length > 1 ? "Greetings (one picked at random)" : "Greeting"}
        hint={GREETING_HINT}
      >
        {messages.map((message, index) => (
          <div key={keys[index]} className="setting-fields-row">
            <TextLines
              label={`Greeting ${index + 1}`}
              longest={LIMITS.welcomeMessage}
              value={message}
              onChange={(text) => write(index, text)}
            />
            {messages.length > 1 && (
              <RemoveButton
                label={`Remove greeting ${index + 1}`}
                onClick={() => change({ messages: messages.toSpliced(index, 1) })}
              />
            )}
          </div>
        ))}
        <PlaceholderChips placeholders={GREETING_PLACEHOLDERS} />
        <AddButton
          label="Add a greeting"
          disabled={messages.length >= LIMITS.welcomeLines}
          onClick={() => change({ messages: [...messages, ""] })}
        />
      </BotSettingField>
      <Preview greeting={messages[0] ?? ""} community={community} />
      <TestRow {...props} />
      <BotSettingField
        label="Goodbye"
        hint="Said in the same channel when someone leaves. {user} is their name."
      >
        <TextLines
          label="Goodbye message"
          placeholder="{user} has left. See you around!"
          longest={LIMITS.welcomeMessage}
          value={goodbye ?? ""}
          onChange={(text) => change({ goodbye: text || null })}
        />
      </BotSettingField>
    </>
  );
}

/**
 * Gets the first greeting alone, even where there are several to pick from. It follows the unsaved
 * text, unlike the test message, which uses what is saved.
 */
function Preview({ greeting, community }: { greeting: string; community: BotCommunity }) {
  const me = useAppState((state) => state.me);
  const text = fillPlaceholders(greeting, {
    user: `@${me?.username ?? "you"}`,
    name: me?.displayName ?? "You",
    server: community.name,
    count: community.memberCount,
  });
  return (
    <section className="welcomer-editor-preview" aria-label="Preview">
      <span>Preview</span>
      <p dir="auto">{text || "Write a greeting to see it here."}</p>
    </section>
  );
}

/**
 * The button is off while the bot is off, while there are unsaved changes and while a test is
 * under way. The line beside it shows an error first, then the last result, and otherwise the
 * reason or explanation in why.
 */
function TestRow({ community: { orgId }, enabled, isDirty }: EditorProps<"welcomer">) {
  const engine = useEngine();
  const { busy, error, run } = useAction(describeOfficialBotError);
  const [result, setResult] = useState<string | null>(null);
  // Doesn't catch anything itself: it is started through run, which provides busy and error. The
  // old result is cleared first, so "Sent" from an earlier test doesn't stand there during the
  // next one.
  const test = async () => {
    setResult(null);
    // The channel is taken from the answer and not from the settings, where it may be null for the
    // automatic choice.
    const { channelId } = await testWelcomerBot(engine, orgId);
    // Reads the state after the answer has come, so the name is the current one. A channel that
    // isn't in the list gives undefined, and the result then goes without a name.
    const channel = listCommunityChannelRows(engine.state.get(), orgId).find(({ id }) => id === channelId);
    setResult(channel ? `Sent to #${channel.name}. Have a look.` : "Sent. Have a look.");
  };
  // Being off is named before being unsaved: for a bot that is both, the text asks to turn it on
  // first.
  const why = !enabled
    ? "Turn Welcomer on to send a test."
    : isDirty
      ? "Save first: the test uses what's saved."
      : "Welcomer greets you as it would a newcomer.";
  return (
    <div className="welcomer-editor-test">
      <button
        type="button"
        className="button secondary small"
        disabled={!enabled || isDirty || busy}
        onClick={() => void run(test)}
      >
        <Send className="turns" size={14} aria-hidden /> {busy ? "Sending…" : "Send a test"}
      </button>
      <span className="faint" role="status">
        {error ?? result ?? why}
      </span>
    </div>
  );
}
