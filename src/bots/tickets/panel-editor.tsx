/** One kind of ticket: from where members open it, and who answers. */
import { type ReactNode, useId } from "react";
import { isTicketChannelName, TICKETS_LIMITS } from "../../../contract/bots/ticket-rules";
import { useAppState } from "../../application/state/engine-context";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { SelectField } from "../../application/ui/forms/select-field";
import { type ChannelRow, getCommunityCategories } from "../../community/channels/channel-tree";
import {
  BotSettingField,
  ChannelPicker,
  isTextChannel,
  RolePicker,
  TextLines,
} from "../official/setting-fields";
import type { TicketPanelForm } from "./tickets-settings";
import "./panel-editor.css";

/**
 * Channels that are named like a ticket's are kept out here, and so out of both pickers, since
 * isForPanels builds on this test.
 */
const isForLogs = (channel: ChannelRow) => isTextChannel(channel) && !isTicketChannelName(channel.name);
/**
 * Stricter than the log's test: a private channel can take the log, as the hint there recommends,
 * but isn't offered for the panel.
 */
const isForPanels = (channel: ChannelRow) => isForLogs(channel) && channel.kind !== "PRIVATE";

interface PanelEditorProps {
  orgId: string;
  panel: TicketPanelForm;
  /** Counted from 1. */
  number: number;
  /** Who supports it and what it says are known to the bot alone. */
  viaBot: boolean;
  /**
   * Takes just the fields that changed; the owner lays them over the panel, so { name: "Billing" }
   * leaves its channels and category as they were.
   */
  onChange: (patch: Partial<TicketPanelForm>) => void;
  onRemove: () => void;
  /** Posts the panel, where it can be posted. */
  children: ReactNode;
}

/**
 * Keeps no copy of the panel: what is shown comes from props, and each edit goes out through
 * onChange. Nothing is saved from here, so the owner decides when a change reaches the server.
 */
export function TicketPanelEditor(props: PanelEditorProps) {
  const { orgId, panel, number, viaBot, onChange, onRemove, children } = props;
  // Ties the section to its heading for screen readers. It has to be unique, as several editors
  // stand on one page.
  const id = useId();
  return (
    <section className="panel-editor" aria-labelledby={id}>
      <header>
        <h4 id={id}>Panel {number}</h4>
        <RemoveButton label={`Remove panel ${number}`} onClick={onRemove} />
      </header>
      <BotSettingField label="Name">
        <input
          className="input"
          dir="auto"
          aria-label={`Panel ${number} name`}
          placeholder="Support"
          maxLength={TICKETS_LIMITS.panelName}
          value={panel.name}
          onChange={(event) => onChange({ name: event.target.value })}
        />
      </BotSettingField>
      <BotSettingField label="Post the panel in">
        <ChannelPicker
          orgId={orgId}
          label="Post the panel in"
          value={panel.postChannelId}
          none="Pick a channel"
          isOffered={isForPanels}
          onChange={(postChannelId) => onChange({ postChannelId })}
        />
      </BotSettingField>
      <CategoryField
        orgId={orgId}
        value={panel.categoryId}
        onChange={(categoryId) => onChange({ categoryId })}
      />
      <BotSettingField
        label="Log channel"
        hint="Opened and closed tickets are noted there. A private channel is best."
      >
        <ChannelPicker
          orgId={orgId}
          label="Log channel"
          value={panel.logChannelId}
          none="No log"
          isOffered={isForLogs}
          onChange={(logChannelId) => onChange({ logChannelId })}
        />
      </BotSettingField>
      {viaBot && <BotFields {...props} />}
      {children}
    </section>
  );
}

interface CategoryFieldProps {
  orgId: string;
  /**
   * Null stands for the "Tickets" category that is made for the community, the first choice in the
   * list.
   */
  value: string | null;
  onChange: (categoryId: string | null) => void;
}

/**
 * A select works with strings, so null is swapped for the value of the first option on the way in
 * and swapped back on the way out.
 */
function CategoryField({ orgId, value, onChange }: CategoryFieldProps) {
  const categories = useAppState((state) => getCommunityCategories(state, orgId));
  // A stored category may have been deleted since. It then gets an option of its own: with "c1"
  // and "c2" left and "c9" stored, the list ends with "c9" as "deleted category". Without that the
  // select would have no option for its value, and the form would not show what is really stored.
  const isGone = value !== null && !categories.some(({ id }) => id === value);
  const options = [
    { value: "", label: 'A "Tickets" category (made for you)' },
    ...categories.map(({ id, name }) => ({ value: id, label: name })),
    ...(isGone ? [{ value, label: "deleted category" }] : []),
  ];
  // Choosing the first option reports null, not its string, so the form holds one single way of
  // saying "no category chosen".
  return (
    <SelectField
      label="Tickets open in"
      value={value ?? ""}
      options={options}
      onValue={(id) => onChange(id || null)}
    />
  );
}

/**
 * Rendered only when viaBot is set, as these two fields are known to the bot alone. A cleared
 * welcome line is reported as null, in the same way as a support role that isn't picked.
 */
function BotFields({ orgId, panel, number, onChange }: PanelEditorProps) {
  return (
    <>
      <BotSettingField label="Support role" hint="Sees this panel's tickets and is pinged when one opens.">
        <RolePicker
          orgId={orgId}
          label={`Panel ${number} support role`}
          value={panel.supportRoleId}
          none="No support role"
          onChange={(supportRoleId) => onChange({ supportRoleId })}
        />
      </BotSettingField>
      <BotSettingField
        label="Welcome line"
        hint="Said in each new ticket. {user} mentions the opener, {panel} is this panel's name."
      >
        <TextLines
          label={`Panel ${number} welcome line`}
          placeholder="Hi {user}, thanks for reaching {panel}. Someone will be with you soon."
          longest={TICKETS_LIMITS.welcome}
          value={panel.welcomeMessage ?? ""}
          onChange={(text) => onChange({ welcomeMessage: text || null })}
        />
      </BotSettingField>
    </>
  );
}
