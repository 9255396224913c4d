/** What the user has put off: saved messages and reminders, the same on all their devices. */
import { useState } from "react";
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import { openSavedItems } from "../../application/preferences/arrangement";
import { useAppState } from "../../application/state/engine-context";
import { Tabs } from "../../application/ui/tabs";
import { useText } from "../../i18n/text";
import { RemindersPanel } from "./reminders-panel";
import { SavedList } from "./saved-list";
import "./later-view.css";

export default function LaterView() {
  const title = useText()("nav_later");
  const [tab, setTab] = useState<"saved" | "reminders">("saved");
  const saved = useAppState(({ nav }) => openSavedItems(nav[PERSONAL_WORKSPACE]).length);
  const overdue = useAppState(
    ({ reminders }) => reminders.items.filter(({ state }) => state === "fired").length,
  );
  return (
    <main className="later-view scroll" aria-label={title}>
      <header>
        <h1>{title}</h1>
        <p className="muted">Messages you saved and reminders you set, on all your devices.</p>
      </header>
      <Tabs
        label={title}
        tabs={[
          { id: "saved", label: saved > 0 ? `Saved (${saved})` : "Saved" },
          { id: "reminders", label: overdue > 0 ? `Reminders (${overdue} overdue)` : "Reminders" },
        ]}
        chosen={tab}
        onChoose={setTab}
        panelId="later-panel"
      />
      <div id="later-panel" role="tabpanel" aria-label={tab === "saved" ? "Saved" : "Reminders"}>
        {tab === "saved" ? <SavedList /> : <RemindersPanel />}
      </div>
    </main>
  );
}
