/** What an import would make, and where: the last look before it begins. */
import { useState } from "react";
import { nameProblem } from "../../../contract/accounts/name-rules";
import {
  type DiscordConnection,
  type DiscordImportOptions,
  previewItemsFor,
} from "../../../contract/communities/import-records";
import { cutText } from "../../../contract/text/cutting";
import { describeWith, failWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { SelectField } from "../../application/ui/forms/select-field";
import { useListData } from "../../application/ui/lists/list-data";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { pluralize } from "../../i18n/pluralize";
import { disconnectDiscord, previewDiscordImport, startDiscordImport } from "./import-api";
import { DiscordImportItems } from "./import-items";

const LONGEST_NAME = 80;

export const DISCORD_IMPORT_DEFAULTS: DiscordImportOptions = {
  icon: true,
  roles: true,
  rolePermissions: false,
  channels: true,
  emojis: true,
};

const describeStart = describeWith("Couldn't start the import. Try again.");
const describeDisconnect = describeWith("Couldn't disconnect. Try again.");

interface ReviewStepProps {
  connection: DiscordConnection;
  onBack: () => void;
  onDisconnected: () => void;
  onStarted: (importId: string) => void;
}

export function ReviewStep({ connection, onBack, onDisconnected, onStarted }: ReviewStepProps) {
  const engine = useEngine();
  const orgs = useAppState((state) => state.orgs);
  const led = orgs.filter(({ myRole }) => myRole === "OWNER" || myRole === "ADMIN");
  const [wanted, setTarget] = useState<"new" | "own">("new");
  const [name, setName] = useState(cutText(connection.guildName, LONGEST_NAME));
  const [chosen, setChosen] = useState<string | null>(null);
  const [options, setOptions] = useState(DISCORD_IMPORT_DEFAULTS);
  const [leaves, setLeaves] = useState(false);
  const starting = useAction(describeStart);
  const disconnecting = useAction(describeDisconnect);

  // The right to look after a community may be lost meanwhile.
  const own = led.find(({ id }) => id === chosen) ?? led[0];
  const target = own ? wanted : "new";
  const orgId = (target === "own" && own?.id) || null;
  const preview = useListData(
    () =>
      previewDiscordImport(engine, connection.id, orgId).catch(failWith("Couldn't read the Discord server.")),
    [engine, connection.id, orgId],
  );
  const items = previewItemsFor(preview.data?.items ?? [], options);
  const count = items.filter(({ action }) => action === "create").length;
  const isBusy = starting.busy || disconnecting.busy;

  const problem = () => (name.trim() ? nameProblem(name) : "Give the community a name.");
  const start = () =>
    starting.submit(orgId ? null : problem(), async () => {
      const destination = orgId ? { orgId } : { name: name.trim() };
      onStarted((await startDiscordImport(engine, connection.id, destination, options)).id);
    });
  const disconnect = () =>
    disconnecting.run(async () => {
      await disconnectDiscord(engine, connection.id, leaves);
      onDisconnected();
    });
  return (
    <>
      <p>
        Connected: <strong dir="auto">{connection.guildName}</strong>
      </p>
      <ChoiceCards
        label="Import into"
        choices={[
          { id: "new", label: "A new community" },
          { id: "own", label: "One I run", disabled: !own },
        ]}
        chosen={target}
        onChoose={setTarget}
      />
      {target === "new" ? (
        <NameField
          label="Name on Vantro"
          hint="Private and invite-only to start; you can list it in Discover later."
          maxLength={LONGEST_NAME}
          autoComplete="off"
          dir="auto"
          value={name}
          onValue={setName}
        />
      ) : (
        <SelectField
          label="Community"
          value={orgId ?? ""}
          options={led.map(({ id, name: label }) => ({ value: id, label }))}
          onValue={setChosen}
        />
      )}
      <OptionSwitches options={options} onChange={setOptions} />
      <section aria-label="Preview" className="discord-import-dialog-preview">
        <h3>{preview.data ? `Preview: ${count} to make` : "Preview"}</h3>
        <Loaded from={preview}>
          {({ excluded }) => (
            <>
              <DiscordImportItems items={items} />
              <p className="faint">Never imported: {excluded.join("; ")}.</p>
            </>
          )}
        </Loaded>
      </section>
      <ErrorBanner text={starting.error ?? disconnecting.error} />
      <div className="discord-import-dialog-foot">
        <button type="button" className="button secondary" onClick={onBack}>
          Back
        </button>
        <label>
          <input
            type="checkbox"
            checked={leaves}
            onChange={(event) => setLeaves(event.currentTarget.checked)}
          />
          Remove the bot from Discord
        </label>
        <button
          type="button"
          className="button secondary"
          disabled={isBusy}
          onClick={() => void disconnect()}
        >
          Disconnect
        </button>
        <button
          type="button"
          className="button"
          disabled={isBusy || preview.loading || count === 0}
          onClick={start}
        >
          {starting.busy ? "Starting…" : `Import ${pluralize(count, "item")}`}
        </button>
      </div>
    </>
  );
}

interface OptionSwitchesProps {
  options: DiscordImportOptions;
  onChange: (options: DiscordImportOptions) => void;
}

function OptionSwitches({ options, onChange }: OptionSwitchesProps) {
  const draw = (key: keyof DiscordImportOptions, title: string) => (
    <SwitchSetting
      title={title}
      on={options[key]}
      disabled={key === "rolePermissions" && !options.roles}
      onChange={(on) => {
        const changed = { ...options, [key]: on };
        onChange({ ...changed, rolePermissions: changed.rolePermissions && changed.roles });
      }}
    />
  );
  return (
    <fieldset className="discord-import-dialog-options">
      <legend className="field-label">What to bring over</legend>
      {draw("icon", "Server icon")}
      {draw("roles", "Roles (names and colours)")}
      {draw("rolePermissions", "Also what each role may do (never Administrator)")}
      {draw("channels", "Categories and channels")}
      {draw("emojis", "Custom emoji")}
    </fieldset>
  );
}
