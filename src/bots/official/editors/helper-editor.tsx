/** The commands that a community has written itself. */
import {
  type CustomCommand,
  OFFICIAL_BOT_LIMITS as LIMITS,
} from "../../../../contract/bots/official/bot-settings";
import { AddButton } from "../../../application/ui/forms/add-button";
import { RemoveButton } from "../../../application/ui/forms/remove-button";
import { useRowKeys } from "../../../application/ui/settings/row-keys";
import { BotSettingField, TextLines } from "../setting-fields";
import type { EditorProps } from "./editor";
import "./helper-editor.css";

/**
 * Edits the list of a community's own commands, each a name and an answer. It keeps no copy: the
 * commands come in with the settings, and each keystroke, addition or removal sends a whole new
 * list out through change. The names aren't judged here, so empty and repeated ones can pass
 * through while somebody types.
 */
export function HelperSettingsEditor({ settings: { commands }, change }: EditorProps<"helper">) {
  // The rows need keys of their own: a name changes with each letter and may occur twice, and an
  // index would pass to the next row after a removal.
  const keys = useRowKeys(commands);
  // Copies the list and the one command that changes, and leaves the settings it was given
  // untouched. With index 1 and a new name, command 1 keeps its answer and the others stay the
  // same objects.
  const write = (index: number, patch: Partial<CustomCommand>) =>
    change({ commands: commands.map((command, at) => (at === index ? { ...command, ...patch } : command)) });
  // The name field takes one character more than the limit, which leaves room for a typed ! before
  // a name of full length: that sign isn't counted when the name is checked.
  return (
    <BotSettingField
      label={`Your own commands · ${commands.length} of ${LIMITS.customCommands}`}
      hint="Like !rules or !socials. In the answer, {user} mentions whoever ran it."
    >
      {commands.map(({ name, response }, index) => (
        <div key={keys[index]} className="setting-fields-row helper-editor-command">
          <span aria-hidden>!</span>
          <input
            className="input"
            dir="ltr"
            spellCheck={false}
            aria-label={`Command ${index + 1} name`}
            placeholder="rules"
            maxLength={LIMITS.customCommandName + 1}
            value={name}
            onChange={(event) => write(index, { name: event.target.value })}
          />
          <TextLines
            label={`Command ${index + 1} answer`}
            placeholder="Be kind, {user}!"
            rows={1}
            longest={LIMITS.customResponse}
            value={response}
            onChange={(text) => write(index, { response: text })}
          />
          <RemoveButton
            label={`Remove command ${index + 1}`}
            onClick={() => change({ commands: commands.toSpliced(index, 1) })}
          />
        </div>
      ))}
      <AddButton
        label="Add a command"
        disabled={commands.length >= LIMITS.customCommands}
        onClick={() => change({ commands: [...commands, { name: "", response: "" }] })}
      />
    </BotSettingField>
  );
}
