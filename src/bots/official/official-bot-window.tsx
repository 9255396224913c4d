/** One of the service's bots: what it does at the start, what can be set at the end. */
import { hasBotSettings } from "../../../contract/bots/official/bot-settings";
import { useServerFeature } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CloseButton } from "../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { BotTag } from "../../people/look/badges";
import { TicketsCard } from "../tickets/tickets-card";
import { AlertWatchesSection } from "./alert-watches-section";
import { OfficialBotIcon } from "./bot-picture";
import { displayNameOf, officialBotAvailabilityNote } from "./bot-words";
import { BotDiagnosticsCard } from "./diagnostics-card";
import type { BotCommunity } from "./editors/editor";
import { OfficialBotLookSection } from "./look-section";
import type { OfferedBot } from "./official-bots-api";
import { LockedBotSettings, OfficialBotSettingsEditor } from "./settings-form";
import { useBotSwitch } from "./use-bot-switch";
import "./official-bot-window.css";

/**
 * The dialog hands these unchanged to Band, About and Setup. They read the bot from offered, so a
 * fresh offered updates the three together.
 */
interface WindowProps {
  community: BotCommunity;
  offered: OfferedBot;
  canEdit: boolean;
  onClose: () => void;
}

/**
 * The dialog is titled with the standard name from the catalog, while the heading in Band shows
 * the name used in this community. The bot's colour goes in as the CSS variable --bot.
 */
export function OfficialBotWindow(props: WindowProps) {
  const { entry } = props.offered;
  return (
    <ModalDialog
      title={entry.name}
      className="official-bot-window"
      vars={{ "--bot": entry.color }}
      width="min(980px, 100%)"
      header={<Band {...props} />}
      onClose={props.onClose}
    >
      <About {...props} />
      <Setup {...props} />
    </ModalDialog>
  );
}

/**
 * The hook gives the switch and its error apart: the switch sits within the band, and the error
 * goes below it at full width. Someone who can't edit gets neither the switch nor the word for its
 * state.
 */
function Band({ community, offered, canEdit }: WindowProps) {
  // The bot is null until the community has touched it, which reads as "Off" here, just like one
  // that was turned off.
  const { entry, bot } = offered;
  const { control, error } = useBotSwitch(community.orgId, offered);
  return (
    <>
      <div className="official-bot-window-band">
        <OfficialBotIcon offered={offered} size={56} />
        <div>
          <h2 dir="auto">
            {displayNameOf(offered)} <BotTag />
          </h2>
          <p>{entry.tagline}</p>
        </div>
        {canEdit && (
          <span className="official-bot-window-state">
            {bot?.enabled ? "On" : "Off"}
            {control}
          </span>
        )}
        <CloseButton />
      </div>
      <ErrorBanner text={error} />
    </>
  );
}

/**
 * Needs no edit rights for the description, sample and commands. The look section appears for a
 * bot that is turned on, and diagnostics need both edit rights and the server's feature.
 */
function About({ community: { orgId }, offered, canEdit }: WindowProps) {
  // The feature is asked for up here and not beside canEdit in the markup, since hooks must run in
  // the same order on each render.
  const hasDiagnostics = useServerFeature("bot-diagnostics");
  const { entry, bot } = offered;
  // The same function decides in Setup whether the settings are locked, so the warning here and
  // the lock there come and go together.
  const note = officialBotAvailabilityNote(offered);
  return (
    <div className="official-bot-window-about">
      {note && <p className="banner warning">{note}</p>}
      <p>{entry.description}</p>
      {canEdit && hasDiagnostics && (
        <BotDiagnosticsCard orgId={orgId} botKey={entry.key} updatedAt={bot?.updatedAt ?? null} />
      )}
      {entry.features.length > 0 && (
        <ul className="official-bot-window-features">
          {entry.features.map((feature) => (
            <li key={feature} className="chip">
              {feature}
            </li>
          ))}
        </ul>
      )}
      {entry.sample && <OfficialBotSample offered={offered} />}
      {entry.commands.length > 0 && (
        <section aria-label="Commands">
          <h3>Commands</h3>
          <ul className="official-bot-window-commands">
            {entry.commands.map(({ usage, description }) => (
              <li key={usage}>
                <code dir="ltr">{usage}</code>
                <small>{description}</small>
              </li>
            ))}
          </ul>
        </section>
      )}
      {bot?.enabled && <OfficialBotLookSection orgId={orgId} offered={offered} bot={bot} canEdit={canEdit} />}
      {!canEdit && (
        <p className="faint">Only people who can edit this community turn bots on and change them.</p>
      )}
    </div>
  );
}

/**
 * Shows the sample as a message under the bot's name and picture in this community. About leaves
 * it out when the catalog's sample is empty.
 */
function OfficialBotSample({ offered }: { offered: OfferedBot }) {
  return (
    <section className="official-bot-window-sample" aria-label="Sample message">
      <OfficialBotIcon offered={offered} size={36} />
      <div>
        <p>
          <strong dir="auto">{displayNameOf(offered)}</strong> <BotTag /> <small>Today</small>
        </p>
        <p dir="auto">{offered.entry.sample}</p>
      </div>
    </section>
  );
}

/** Nothing for bots that have nothing to set, or not for this person. */
function Setup({ community, offered, canEdit }: WindowProps) {
  // Must stay above the returns below: a hook that is skipped on some renders breaks React's order
  // of hooks.
  const hasTickets = useServerFeature("community-tickets");
  const { entry, bot } = offered;
  const { key } = entry;
  const hasNote = officialBotAvailabilityNote(offered) !== null;
  // Either reason is enough, but they lead to different things below: an unavailable bot still
  // shows its settings, locked, while missing edit rights alone hide them.
  const isLocked = !canEdit || hasNote;
  const { orgId } = community;
  // For a bot with settings there are three outcomes. An editor of the community with an available
  // bot gets the form; an unavailable bot gives the locked view to everyone; and an available bot
  // gives nothing to someone who can't edit.
  if (hasBotSettings(key)) {
    if (!canEdit && !hasNote) return null;
    // These are two component types in the same place, so when a bot becomes unavailable while its
    // window is open, React unmounts the form with what was typed in it and puts the locked view
    // there.
    const Settings = isLocked ? LockedBotSettings : OfficialBotSettingsEditor;
    return (
      <section className="official-bot-window-settings" aria-label="Settings">
        <h3>Settings</h3>
        <Settings botKey={key} bot={bot} community={community} />
      </section>
    );
  }
  // From here on the bot has no settings form, so there is no locked view to show, and both
  // reasons for a lock end in nothing.
  if (isLocked) return null;
  // TicketsCard goes without its own switch, as Band already has one for the bot. It also needs
  // the server's tickets feature, while the alerts section depends on the key alone.
  return (
    <div className="official-bot-window-settings">
      {key === "tickets" && hasTickets && <TicketsCard orgId={orgId} hasSwitch={false} />}
      {key === "alerts" && <AlertWatchesSection orgId={orgId} />}
    </div>
  );
}
