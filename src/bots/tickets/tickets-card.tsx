/** Whether and how members of a community open tickets. */
import { useState } from "react";
import { TICKETS_LIMITS, validateTicketPanels } from "../../../contract/bots/ticket-rules";
import { ReadableError } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { AddButton } from "../../application/ui/forms/add-button";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { OptionStrip } from "../../application/ui/forms/option-strip";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { jsonEqual } from "../../application/ui/settings/json-equal";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { type Draft, useDraft } from "../../application/ui/settings/use-draft";
import { BotSettingField } from "../official/setting-fields";
import { TicketPanelEditor } from "./panel-editor";
import { ticketErrorText } from "./ticket-errors";
import { postTicketPanel } from "./tickets-api";
import {
  NEW_PANEL,
  saveTicketsConfig,
  type TicketPanelForm,
  type TicketsForm,
  type TicketsSettings,
  ticketsSettings,
} from "./tickets-settings";
import "./tickets-card.css";

/**
 * The type asks for a name for each key of TicketsForm, so a field that is added to the form
 * doesn't compile until it is named here.
 */
const FIELD_NAMES: Readonly<Record<keyof TicketsForm, string>> = {
  maxOpenPerPerson: "Open tickets per person",
  panels: "Panels",
  transcripts: "Transcripts",
};

interface TicketsCardProps {
  orgId: string;
  /** The bot's window has one of its own. */
  hasSwitch: boolean;
}

/**
 * Loads the settings of one community and leaves the editing to TicketsSettingsForm, which is
 * rendered with settings that have arrived.
 */
export function TicketsCard({ orgId, hasSwitch }: TicketsCardProps) {
  const known = useServedData(ticketsSettings, orgId);
  return (
    <Card
      title="Tickets"
      sub="Members open a private channel with your moderators from the community menu or a panel's button. The opener or any moderator closes it."
    >
      <Loaded from={known}>
        {(settings) => <TicketsSettingsForm orgId={orgId} hasSwitch={hasSwitch} settings={settings} />}
      </Loaded>
    </Card>
  );
}

/**
 * Picks what the draft may edit. Whether tickets are enabled, the panel limit and viaBot stay out,
 * so turning the switch doesn't count as an unsaved change.
 */
const readForm = ({ maxOpenPerPerson, panels, transcripts }: TicketsSettings): TicketsForm => {
  return { maxOpenPerPerson, panels, transcripts };
};

/** A community that has more panels than it may can still change everything else. */
function check(settings: TicketsSettings, { panels }: TicketsForm): void {
  // The limit applies only when the panels differ from the stored ones. With a limit of 2 and 3
  // stored panels, changing just the count per person passes undefined and no limit, while editing
  // one of the panels passes 2.
  const limit = jsonEqual(panels, settings.panels) ? undefined : settings.panelLimit;
  const problem = validateTicketPanels(panels, limit);
  // The problem is a text for the user; throwing it as a ReadableError stops the save and sends it
  // the same way as a refusal by the server.
  if (problem) throw new ReadableError(problem);
}

function TicketsSettingsForm({
  orgId,
  hasSwitch,
  settings,
}: TicketsCardProps & { settings: TicketsSettings }) {
  const engine = useEngine();
  const switching = useAction(ticketErrorText);
  // Both ways of saving, the form's own and the switch, come through here, so the panels are
  // checked before any request is made. The base is the settings that the changes were made on.
  const save = (base: TicketsSettings, next: TicketsForm, enabled: boolean) => {
    check(base, next);
    return saveTicketsConfig(engine, orgId, base, { ...next, enabled });
  };
  // Holds the edited values beside the stored ones; the switch, the fields and the panels below
  // all work on this one draft.
  const draft = useDraft({
    stored: settings,
    read: readForm,
    load: () => ticketsSettings(engine).reload(orgId),
    looksFirst: true,
    // Saving the form repeats the enabled state of its base, so it can't turn tickets on or off by
    // the way.
    save: (value, base) => save(base, value, base.enabled),
    describe: ticketErrorText,
  });
  const { value, change } = draft;
  /** What else was changed goes with it. What is typed meanwhile stays. */
  const turn = async (enabled: boolean) => {
    // A failed check or request throws here, so the draft isn't touched and the error appears in
    // the banner under the switch.
    await save(settings, value, enabled);
    // This is the value from the moment the switch was turned, the same that was just sent, and
    // not what may have been typed since.
    draft.follow(value);
  };
  // The switch is disabled while it saves itself or the form does, so it can't start a second save
  // in the middle of another.
  return (
    <>
      {hasSwitch && (
        <SwitchSetting
          title="Let members open tickets"
          hint="Tickets land in a Tickets category. Closing one archives its channel."
          on={settings.enabled}
          disabled={switching.busy || draft.busy}
          onChange={(enabled) => void switching.run(() => turn(enabled))}
        />
      )}
      <ErrorBanner text={switching.error} />
      <DraftForm draft={draft} names={FIELD_NAMES}>
        <BotSettingField label={FIELD_NAMES.maxOpenPerPerson}>
          <OptionStrip
            label={FIELD_NAMES.maxOpenPerPerson}
            options={countChoices(TICKETS_LIMITS.open).map((count) => ({
              value: count,
              label: String(count),
            }))}
            value={value.maxOpenPerPerson}
            onChange={(maxOpenPerPerson) => change({ maxOpenPerPerson })}
          />
        </BotSettingField>
        <Panels orgId={orgId} settings={settings} draft={draft} />
        {settings.viaBot && (
          <SwitchSetting
            title="Transcripts"
            hint="When a ticket closes, its messages go to the panel's log channel as text."
            on={value.transcripts}
            onChange={(transcripts) => change({ transcripts })}
          />
        )}
      </DraftForm>
    </>
  );
}

interface PanelsProps {
  orgId: string;
  /**
   * The settings as stored, in contrast to the draft: they tell the limit and which panels exist
   * on the server.
   */
  settings: TicketsSettings;
  draft: Draft<TicketsForm>;
}

/**
 * Shows an editor for each panel in the draft. Edits, removals and additions each put a new array
 * into the draft and leave the old one alone, which keeps the stored panels fit for comparison.
 */
function Panels({ orgId, settings, draft }: PanelsProps) {
  const { panels } = draft.value;
  // A new panel has no id to serve as key, and its position won't do either: after a removal, the
  // rows below would take over the state of their neighbours, such as "Panel posted."
  const keys = useRowKeys(panels);
  // Replaces the one panel at this position by a copy with the patch laid over it. That also keeps
  // NEW_PANEL unchanged, though each added panel starts as that same object.
  const write = (index: number, patch: Partial<TicketPanelForm>) =>
    draft.change({ panels: panels.map((panel, at) => (at === index ? { ...panel, ...patch } : panel)) });
  // A community above its limit still sees all of its panels, as in "3 of 2 panels"; only adding
  // is disabled.
  return (
    <>
      {panels.map((panel, index) => (
        <TicketPanelEditor
          key={keys[index]}
          orgId={orgId}
          panel={panel}
          number={index + 1}
          viaBot={settings.viaBot}
          onChange={(patch) => write(index, patch)}
          onRemove={() => draft.change({ panels: panels.toSpliced(index, 1) })}
        >
          <PostPanel
            orgId={orgId}
            settings={settings}
            panelId={panel.id}
            isHeld={draft.busy || draft.isDirty}
          />
        </TicketPanelEditor>
      ))}
      <div className="tickets-card-add">
        <AddButton
          label={panels.length === 0 ? "Add a panel" : "Add another panel"}
          disabled={panels.length >= settings.panelLimit}
          onClick={() => draft.change({ panels: [...panels, NEW_PANEL] })}
        />
        <span className="faint">
          {panels.length} of {settings.panelLimit} panels
        </span>
      </div>
    </>
  );
}

interface PostPanelProps extends Omit<PanelsProps, "draft"> {
  panelId: string | undefined;
  /** A panel is only posted as it is saved. */
  isHeld: boolean;
}

/**
 * Posts a panel as a message in its channel. The server is given nothing but the panel's id and so
 * posts what it has stored, which is why the button is held while the draft has unsaved changes.
 */
function PostPanel({ orgId, settings, panelId, isHeld }: PostPanelProps) {
  const engine = useEngine();
  const { busy, error, run } = useAction(ticketErrorText);
  const [isPosted, setPosted] = useState(false);
  // Looked up among the stored panels, not in the draft: a panel that was just added isn't there
  // until it is saved.
  const saved = settings.panels.find(({ id }) => id === panelId);
  // There is nothing to post while tickets are off or the panel is unsaved. The test for undefined
  // also lets post use panelId as a string.
  if (!settings.enabled || !saved || panelId === undefined) return null;
  const post = async () => {
    // Cleared first, so that "Panel posted." from an earlier time doesn't stand beside the error
    // when posting again fails.
    setPosted(false);
    await postTicketPanel(engine, orgId, panelId);
    setPosted(true);
    // Brings in the id of the posted message, on which the button's "again" depends. Not awaited,
    // so the button needn't wait for it and a failure here isn't reported as a failure to post.
    void ticketsSettings(engine).refresh(orgId);
  };
  return (
    <div className="panel-editor-post">
      <button
        type="button"
        className="button secondary small"
        disabled={busy || isHeld}
        onClick={() => void run(post)}
      >
        {saved.postedMessageId ? "Post the panel again" : "Post the panel"}
      </button>
      <span className="faint" role="status">
        {isPosted ? "Panel posted." : 'A message with an "Open a ticket" button.'}
      </span>
      <ErrorBanner text={error} />
    </div>
  );
}

/** 1, 2 and so on: at least one can be chosen. */
function countChoices(most: number): number[] {
  // A most of 3 gives 1, 2, 3; a most of 0 is raised to 1 and gives just 1, so the strip is never
  // empty.
  return Array.from({ length: Math.max(1, most) }, (_, index) => index + 1);
}
