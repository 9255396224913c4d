/*
 * Lists what was earned and spent in the order in which the entries arrive, or says that there is
 * nothing yet. The wording of the reason and the amount comes from the point texts.
 */
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo } from "../../i18n/dates";
import { formatEmberAmount, historyEntryLabel } from "./point-texts";
import type { PointsHistoryEntry } from "./points-api";
import "./point-history.css";

/**
 * Entries have no id, so time, kind and detail together form the key and have to be unique within
 * the list. Only an amount below zero is styled as spent; a zero counts as earned, which fits its
 * text "+0".
 */
export function PointHistory({ history }: { history: readonly PointsHistoryEntry[] }) {
  return (
    <Card title="History">
      {history.length === 0 ? (
        <p className="faint">Nothing yet. What you earn and spend shows up here.</p>
      ) : (
        <SettingList>
          {history.map((entry) => (
            <Setting
              key={[entry.at, entry.kind, entry.detail].join()}
              title={historyEntryLabel(entry)}
              hint={formatTimeAgo(entry.at)}
            >
              <bdi className={entry.amount < 0 ? "point-history-spent" : "point-history-earned"}>
                {formatEmberAmount(entry.amount)}
              </bdi>
            </Setting>
          ))}
        </SettingList>
      )}
    </Card>
  );
}
