/** All that somebody needs to write a bot in an evening. */
import { EMBED_LIMITS } from "../../../contract/messages/embed-limits";

/**
 * The samples are strings outside the component because their braces would be read as JSX within
 * it, and pre keeps their line breaks. This one registers roll, the command that the next samples
 * run and answer, so their names have to change together.
 */
const COMMANDS = `{"commands": [{
  "name": "roll",
  "description": "Rolls a die",
  "options": [
    {"name": "sides", "description": "How many", "type": "number", "required": false},
    {"name": "for", "description": "Who gets it", "type": "user", "required": false}
  ]
}]}`;

/**
 * What the waiting request gets once somebody runs roll. Options come under the names registered
 * above: sides as a number, for as an ID. That ID, usr_2…, is found again in people as Noor, while
 * user is Mira, who ran the command. The id at the top goes into the path of the reply.
 */
const INTERACTIONS = `{"interactions": [{
  "id": "int_…",
  "command": "roll",
  "options": {"sides": 6, "for": "usr_2…"},
  "channelId": "chn_…",
  "user": {"id": "usr_1…", "username": "mira", "displayName": "Mira"},
  "people": [{"id": "usr_2…", "username": "noor", "displayName": "Noor"}]
}]}`;

/**
 * The smallest private answer to the roll above: its text and the flag.
 */
const REPLY = `{"content": "You rolled a 4.", "private": true}`;

/**
 * Leaves out private, since boxes and buttons belong to an answer for everybody. The colour is a
 * decimal number because JSON has no hexadecimal ones.
 */
const RICH_REPLY = `{
  "embeds": [{"title": "Dice", "description": "Mira rolled a 4.", "color": 5793266}],
  "buttons": [{"label": "The rules", "url": "https://…"}]
}`;

/**
 * Answers no interaction, so it has to name its channel itself.
 */
const POST = `{"channelId": "chn_…", "content": "The meeting begins in ten minutes."}`;

/**
 * The numbers of boxes and buttons come from EMBED_LIMITS and follow the contract. The others are
 * written into the text: 50 commands, 10 options, 25 seconds of waiting, three minutes to answer
 * and 4,000 characters. A change to one of those on the server has to be made here by hand.
 */
export function BotsHowTo({ apiOrigin }: { apiOrigin: string }) {
  return (
    <details>
      <summary>How bots work</summary>
      <ol className="developer-steps">
        <li>Make a bot above and copy its token. Treat it like a password: whoever has it is the bot.</li>
        <li>
          Your program sends it in the header <code>Authorization: Bot YOUR_TOKEN</code>, to addresses that
          begin with <code>{apiOrigin}/v2/bot/</code>. What it sends and gets is JSON.
        </li>
        <li>
          It registers its slash commands with <code>PUT /v2/bot/commands</code>. An option takes a{" "}
          <code>string</code>, a <code>number</code>, a <code>boolean</code> or a <code>user</code>. A bot has
          up to 50 commands, and each of them up to 10 options.
          <pre>{COMMANDS}</pre>
        </li>
        <li>
          It waits for people to run them with <code>GET /v2/bot/interactions?wait=25</code>. The answer comes
          as soon as somebody does, or empty after 25 seconds. Then it asks again.
          <pre>{INTERACTIONS}</pre>
          An option of the type <code>user</code> is an ID. Their name is in <code>people</code>, and{" "}
          <code>user</code> is who ran the command.
        </li>
        <li>
          It answers each within three minutes with <code>POST /v2/bot/interactions/ID/reply</code>. With{" "}
          <code>private</code> only the person who asked sees it, without it everybody in the channel does.
          <pre>{REPLY}</pre>
          An answer for everybody may also have up to {EMBED_LIMITS.embeds} boxes and {EMBED_LIMITS.buttons}{" "}
          buttons, each of which opens a page. Its text, like a private one, has up to 4,000 characters.
          <pre>{RICH_REPLY}</pre>
          Nothing needs hosting: your computer asks, and the server answers.
        </li>
        <li>
          It also posts by itself, such as reminders or news, with <code>POST /v2/bot/messages</code>. The
          answer names the message.
          <pre>{POST}</pre>
          It may have boxes and buttons, too. A bot posts where its roles let it, and slow mode holds for it
          as for everybody. With Builder mode on in Settings › Advanced, a channel's menu has “Copy channel
          ID”.
        </li>
        <li>Add the bot to a community in Community settings › Bots, with its ID.</li>
      </ol>
    </details>
  );
}
