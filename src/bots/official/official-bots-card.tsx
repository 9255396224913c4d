/** The service's own bots, to turn on and to look into. */
import { ChevronRight, Code } from "lucide-react";
import { useState } from "react";
import { navigateTo } from "../../application/navigation/routes";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import type { OrgDetail } from "../../community/org-records";
import { BotTag } from "../../people/look/badges";
import { OfficialBotIcon } from "./bot-picture";
import { displayNameOf, officialBotStatusText } from "./bot-words";
import { OfficialBotWindow } from "./official-bot-window";
import { type OfferedBot, officialBots } from "./official-bots-api";
import { useBotSwitch } from "./use-bot-switch";
import "./official-bots-card.css";

/**
 * One load serves the rows and the window, so a switch flipped in either shows in both once the
 * list has been reloaded.
 */
export function OfficialBotsCard({ detail: { org } }: { detail: OrgDetail }) {
  // Holds the key and not the bot itself. A bot kept here would stay as it was when the window
  // opened and miss later reloads.
  const [openKey, setOpenKey] = useState<string | null>(null);
  // Data and an error can be there together, when a reload failed after an earlier load. The
  // banner speaks in that case, above the list that is still shown. Without data the banner stays
  // empty, and Loaded deals with known by itself.
  const known = useServedData(officialBots, org.id);
  // Looked up anew on each render, so the open window follows the list, for example when a bot
  // becomes unavailable. If the key is null or no longer in the catalog, this is undefined and no
  // window is shown. The window's React key is openKey, so another bot starts with fresh state.
  const open = known.data?.offered.find(({ entry }) => entry.key === openKey);
  // The few facts about the community that the editors use, such as the name and the member count
  // in the greeting's preview.
  const community = { orgId: org.id, name: org.name, memberCount: org.memberCount };
  return (
    <>
      <Card
        title="Official bots"
        sub="Made by Vantro and free to turn on. Each one joins as a member with a BOT tag, under the name and picture you give it here."
      >
        <ErrorBanner text={known.data && known.error} />
        <Loaded from={known} shape={<SkeletonRows of="people" />}>
          {({ canEdit, offered }) => (
            <ul className="official-bots-card">
              {offered.map((one) => (
                <BotRow
                  key={one.entry.key}
                  orgId={org.id}
                  offered={one}
                  canEdit={canEdit}
                  onOpen={() => setOpenKey(one.entry.key)}
                />
              ))}
            </ul>
          )}
        </Loaded>
      </Card>
      <OwnBotHint />
      {open && (
        <OfficialBotWindow
          key={openKey}
          community={community}
          offered={open}
          canEdit={known.data?.canEdit ?? false}
          onClose={() => setOpenKey(null)}
        />
      )}
    </>
  );
}

/**
 * The row doesn't open the window itself. It reports through onOpen, and the card keeps which one
 * is open.
 */
interface BotRowProps {
  orgId: string;
  offered: OfferedBot;
  canEdit: boolean;
  onOpen: () => void;
}

/**
 * The details button has no content of its own, so its label is what names it to a screen reader.
 * It lies beside the switch and not around it, since one control mustn't sit inside another.
 */
function BotRow({ orgId, offered, canEdit, onOpen }: BotRowProps) {
  // The bot may be null, in which case the status line goes without the "on" class.
  const { entry, bot } = offered;
  // Called even for someone who can't edit, because a hook can't be skipped; the switch is then
  // just not rendered. The window's band calls the hook for itself, so an error from there isn't
  // repeated in this row by shared state.
  const { control, error } = useBotSwitch(orgId, offered);
  return (
    <li>
      <div>
        <OfficialBotIcon offered={offered} />
        <span className="two-lines">
          <strong dir="auto">
            {displayNameOf(offered)} <BotTag />
          </strong>
          <small>{entry.tagline}</small>
          <small className={bot?.enabled ? "on" : undefined}>{officialBotStatusText(offered)}</small>
        </span>
        <ChevronRight className="turns" size={18} aria-hidden />
        {/* The words beside it are read by themselves. */}
        <button type="button" aria-label={`${entry.name}: details`} onClick={onOpen} />
      </div>
      {canEdit && control}
      <ErrorBanner text={error} />
    </li>
  );
}

/**
 * Stands outside the card's loading, so the way to the developer settings is there even while the
 * bots are loading or have failed to load.
 */
function OwnBotHint() {
  return (
    <Card
      title="Your own bot"
      sub="Build one in a few minutes, with no hosting: make it in Settings › Developer, then add it here by its ID."
    >
      <button
        type="button"
        className="button secondary small official-bots-card-own"
        onClick={() => navigateTo({ section: "settings", settingsPage: "developer" })}
      >
        <Code size={14} aria-hidden /> Open Developer settings
      </button>
    </Card>
  );
}
