/** The user's friends: who is there, who wants to be one, who is kept away, and who might be one. */
import { UserPlus, Users } from "lucide-react";
import { useState } from "react";
import type { UserSummary } from "../../../contract/people/people-records";
import { textFinder } from "../../../contract/text/searching";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { FailedState } from "../../application/ui/empty-state";
import { ErrorBanner, InfoBanner } from "../../application/ui/forms/forms";
import { SearchField } from "../../application/ui/forms/search-field";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { useText } from "../../i18n/text";
import { writeTo } from "../write-to";
import { AddFriendForm } from "./add-friend-form";
import { BlockedPeople } from "./blocked-people";
import { AllFriends, type FriendsPlace, OnlineFriends, PendingRequests } from "./friend-lists";
import { refreshConnections, useConnections } from "./known-connections";
import { KnownPeople, SuggestedPeople } from "./suggested-people";
import "./friends-view.css";

/**
 * "add" isn't among the entries given to Tabs. The button beside them chooses it and shows itself
 * as pressed.
 */
type Tab = "online" | "all" | "pending" | "blocked" | "suggested" | "add";

/**
 * Holds the state that the tabs share and hands it to them as one FriendsPlace, so busy, search,
 * messages and questions work alike in each. The panel shows one tab's body at a time, with the
 * action's error above and the last success below it.
 */
export default function FriendsView() {
  const text = useText();
  const engine = useEngine();
  const [tab, setTab] = useState<Tab>("online");
  // Kept while switching tabs, so a search goes on in the next one. On "add" the field is hidden
  // but the text isn't lost.
  const [typed, setTyped] = useState("");
  const [done, setDone] = useState<string | null>(null);
  // Counts the steps that went through on this page.
  const [changes, setChanges] = useState(0);
  // The sum moves when either part does: the app's counter or a step done here. With 4 in the
  // state and 2 steps here it is 6, and one more step makes it 7.
  const revision = useAppState(({ connectionsRev }) => connectionsRev) + changes;
  const { value: list, error } = useConnections();
  const suggests = useServerFeature("suggested-people");
  const action = useAction();
  const question = useQuestion();

  // Made anew from the typed text on each render, so matches below always belongs to the current
  // search.
  const isFound = textFinder(typed);
  const place: FriendsPlace = {
    revision,
    busy: action.busy,
    isSearched: typed.trim() !== "",
    // Name and username are joined into one text, so a search can find a person by either.
    matches: ({ displayName, username }) => isFound(`${displayName} ${username}`),
    // The order matters: the step, then the refreshed list, then the new revision, then the
    // message. A step that rejects stops before the rest, so the revision stays as it was and no
    // success is shown. The old message is cleared before anything starts.
    run: (step, success) => {
      setDone(null);
      void action.run(async () => {
        await step();
        await refreshConnections(engine);
        setChanges((count) => count + 1);
        setDone(success ?? null);
      });
    },
    ask: question.ask,
    // Stays outside the action, so writing to somebody doesn't make the page busy, and a failure
    // becomes a notice instead of the banner.
    message: ({ id }: UserSummary) => {
      writeTo(engine, id).catch(() => engine.notice("error", "Couldn't open that conversation."));
    },
  };
  // The message and the error belong to what was done on the tab being left, so both go before the
  // next one is read.
  const choose = (next: Tab) => {
    setTab(next);
    setDone(null);
    action.setError(null);
  };
  // Called as a function rather than used as a component. As a component defined in here it would
  // be a new type on each render, and React would throw away the state of the tab inside it.
  const body = () => {
    // This tab and the blocked one come before the check for a list because they don't take it.
    // They stay usable while the list is loading or couldn't be fetched.
    if (tab === "add") return <AddFriendForm place={place} />;
    if (tab === "blocked") return <BlockedPeople place={place} />;
    // From here on the list is there. An error matters only without one: a list that is already
    // known stays on the page when a later fetch fails.
    if (!list)
      return error ? (
        <FailedState onRetry={() => void refreshConnections(engine)} />
      ) : (
        <SkeletonRows count={6} />
      );
    // The lists get everything that was fetched and do their own narrowing, which lets them tell
    // an empty search from having no friends.
    if (tab === "online") return <OnlineFriends list={list} place={place} />;
    if (tab === "all") return <AllFriends list={list} place={place} />;
    if (tab === "pending") return <PendingRequests list={list} place={place} />;
    // Without the server's feature, suggestions are drawn from the connection list, which is why
    // this tab also waits for it.
    return suggests ? <SuggestedPeople place={place} /> : <KnownPeople list={list} place={place} />;
  };
  // The mark on the pending tab counts all incoming requests, whatever is searched for, and is 0
  // until the list is there. The banner takes the action's errors alone, since body shows a failed
  // load itself.
  return (
    <main className="friends-view" aria-label={text("friends_title")}>
      <header className="friends-head">
        <Users size={18} aria-hidden />
        <h1>{text("friends_title")}</h1>
        <Tabs
          label={text("friends_title")}
          tabs={[
            { id: "online", label: text("people_online") },
            { id: "all", label: text("ap_all") },
            {
              id: "pending",
              label: text("friends_pending"),
              mark: <CountMark count={list?.incoming.length ?? 0} kind="direct" />,
            },
            { id: "blocked", label: text("friends_blocked") },
            { id: "suggested", label: text("friends_suggested") },
          ]}
          chosen={tab}
          onChoose={choose}
          panelId="friends-panel"
        />
        <button
          type="button"
          className="button secondary small"
          aria-pressed={tab === "add"}
          onClick={() => choose("add")}
        >
          <UserPlus size={16} aria-hidden /> {text("friends_add")}
        </button>
      </header>
      <div
        id="friends-panel"
        className="friends-body scroll"
        role="tabpanel"
        aria-label={text("friends_title")}
      >
        <div className="friends-column">
          <ErrorBanner text={action.error} />
          {tab !== "add" && (
            <SearchField
              label="Search friends"
              placeholder={text("search_short")}
              value={typed}
              onValue={setTyped}
            />
          )}
          {body()}
          <InfoBanner text={done} />
        </div>
      </div>
      {question.ui}
    </main>
  );
}
