/*
 * Lets the user pick an avatar decoration from three tabs: built-in frames with Vantro's pictures,
 * the community's decorations, and the user's own. The picker fetches the catalogue and the user's
 * own decorations itself and hands them down, so switching tabs doesn't lose the loaded data,
 * while search and filters live inside a tab and start afresh when it is opened again. Choice and
 * favourites reach the tiles through one shared context; a press on a tile goes straight to
 * `onPick`, and the new choice comes back as `chosen`. Changes to the user's own decorations
 * reload both lists.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { AVATAR_FRAMES } from "../../../../contract/people/collectible-records";
import { textFinder } from "../../../../contract/text/searching";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import type { AsyncData } from "../../../application/ui/data/async-data";
import { useOnlineData } from "../../../application/ui/data/online-data";
import { lazyDialog } from "../../../application/ui/dialogs/lazy-dialog";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { SearchField } from "../../../application/ui/forms/search-field";
import { Tabs } from "../../../application/ui/tabs";
import {
  type Decoration,
  type DecorationCatalog,
  fetchDecorations,
  fetchMyDecorations,
} from "../../../people/look/collectibles-api";
import { BUILT_IN_FRAMES } from "../../../people/look/look-tables";
import { DecorationTile, type TileContext } from "./decoration-tile";
import { SegmentedChips } from "./look-choices";
import type { Wearer } from "./look-samples";
import { OwnDecorations } from "./own-decorations";
import { useDecorationFavorites } from "./use-decoration-favorites";
import "./decoration-picker.css";

/**
 * The dynamic import keeps the code for making decorations out of the picker's own bundle chunk.
 */
const MakeDecorationDialog = lazyDialog(() => import("./make-decoration-dialog"));

/**
 * The literal ids that `as const` keeps here are also the type of the tab state below. A new entry
 * therefore needs its own branch in the rendering, or its tab would stay empty.
 */
const TABS = [
  { id: "vantro", label: "Vantro" },
  { id: "community", label: "Community" },
  { id: "yours", label: "Yours" },
] as const;

/**
 * Each option is a pair of key and shown text, as `SegmentedChips` expects. `as const` keeps the
 * keys as literal types, so that they fit the unions of the filter states.
 */
const ALL = ["all", "All"] as const;
const FAVORITES = ["favorites", "★ Favourites"] as const;
const PICTURES = ["pictures", "Pictures"] as const;
const CLASSIC = ["classic", "Classic"] as const;
const MOTIONS = [ALL, ["moving", "Moving"], ["still", "Still"]] as const;

const NO_FAVORITES = "No favourites here yet. Tap the star on a decoration to keep it here.";

interface DecorationPickerProps {
  who: Wearer;
  chosen: string | null;
  onPick: (id: string | null) => void;
}

export function DecorationPicker({ who, chosen, onPick }: DecorationPickerProps) {
  const engine = useEngine();
  const [tab, setTab] = useState<(typeof TABS)[number]["id"]>("vantro");
  const [isMaking, setMaking] = useState(false);
  // Also grows when one of the user's own was approved.
  const revision = useAppState(({ accountRev }) => accountRev);
  // The revision is among the dependencies of both requests, so that a change to the account
  // brings in fresh lists without the dialog being reopened.
  const catalog = useOnlineData(() => fetchDecorations(engine), [engine, revision]);
  const own = useOnlineData(() => fetchMyDecorations(engine), [engine, revision]);
  // Held here rather than in a tab, so that a star set under one tab is still known under the
  // next, and an error about it shows whichever tab is open.
  const favorites = useDecorationFavorites();
  const tiles: TileContext = { who, chosen, onPick, favorites };
  // The two lists come from separate requests. Reloading just one would leave the other tab with
  // its earlier list after a decoration was sent or changed.
  const reload = () => {
    catalog.reload();
    own.reload();
  };
  return (
    <div>
      <div className="decoration-tabs">
        <Tabs label="Decorations" tabs={TABS} chosen={tab} onChoose={setTab} />
        <button type="button" className="button secondary small" onClick={() => setMaking(true)}>
          <Plus size={14} aria-hidden />
          Make your own
        </button>
      </div>
      <ErrorBanner text={catalog.error && `Decorations couldn't be loaded. ${catalog.error}`} />
      <ErrorBanner text={favorites.error} />
      {tab === "vantro" && <VantroDecorations catalog={catalog} tiles={tiles} />}
      {tab === "community" && <CommunityDecorations catalog={catalog} tiles={tiles} />}
      {tab === "yours" && <OwnDecorations own={own} tiles={tiles} onChanged={reload} />}
      {isMaking && (
        <MakeDecorationDialog
          who={who}
          templateUrl={catalog.data?.templateUrl ?? null}
          onSent={() => {
            // Closing, switching and reloading belong together: the user lands on the tab where
            // the decoration just sent is listed, with the list asked for again.
            setMaking(false);
            setTab("yours");
            reload();
          }}
          onClose={() => setMaking(false)}
        />
      )}
    </div>
  );
}

interface DecorationsProps {
  catalog: AsyncData<DecorationCatalog>;
  tiles: TileContext;
}

function VantroDecorations({ catalog, tiles }: DecorationsProps) {
  // The ids can be absent. The favourites chip is then left out, which is why the filter can't be
  // switched to them.
  const { ids } = tiles.favorites;
  const [filter, setFilter] = useState<"all" | "favorites" | "pictures" | "classic">("all");
  const isShown = (id: string) => filter !== "favorites" || ids?.has(id) === true;
  // "All" and "Classic" keep the whole set of built-in frames, "Favourites" keeps the starred
  // ones, and "Pictures" drops them. These need no request, so they are there at once, even when
  // the catalogue fails to load.
  const frames = filter === "pictures" ? [] : AVATAR_FRAMES.filter(isShown);
  // The catalogue holds community decorations too, hence the check of the kind. Until it has
  // loaded, the empty list stands in, and just the built-in frames are drawn.
  const pictures =
    filter === "classic"
      ? []
      : (catalog.data?.decorations ?? []).filter(({ id, kind }) => kind === "vantro" && isShown(id));
  // The placeholder is for the first load. During a reload the earlier data stays visible, and
  // "Classic" never waits because it shows nothing from the catalogue. The note about missing
  // favourites also holds back until this is false, or it would appear before the pictures are
  // known.
  const isWaiting = filter !== "classic" && catalog.loading && !catalog.data;
  return (
    <>
      <SegmentedChips
        label="Show"
        options={ids ? [ALL, FAVORITES, PICTURES, CLASSIC] : [ALL, PICTURES, CLASSIC]}
        value={filter}
        onChange={setFilter}
      />
      <fieldset className="decoration-grid" aria-label="Vantro's decorations">
        {filter !== "favorites" && <DecorationTile id={null} label="None" context={tiles} />}
        {frames.map((id) => (
          <DecorationTile key={id} id={id} label={BUILT_IN_FRAMES[id].label} context={tiles} />
        ))}
        {pictures.map(({ id, name }) => (
          <DecorationTile key={id} id={id} label={name} context={tiles} />
        ))}
        {isWaiting && <span className="skeleton decoration-waiting" />}
      </fieldset>
      {filter === "favorites" && !isWaiting && frames.length + pictures.length === 0 && <p>{NO_FAVORITES}</p>}
    </>
  );
}

function CommunityDecorations({ catalog, tiles }: DecorationsProps) {
  const { ids } = tiles.favorites;
  const [search, setSearch] = useState("");
  const [motion, setMotion] = useState<"all" | "moving" | "still">("all");
  const [show, setShow] = useState<"all" | "favorites">("all");
  const isFound = textFinder(search);
  // All three conditions must hold. The motion check compares two booleans: for "still" the right
  // side is false, so a decoration passes when `animated` is false; for "moving" it passes when
  // `animated` is true.
  const isShown = ({ id, name, animated, creator }: Decoration) =>
    (show === "all" || ids?.has(id) === true) &&
    (motion === "all" || animated === (motion === "moving")) &&
    isFound(name, creator?.username);
  const made = (catalog.data?.decorations ?? []).filter(({ kind }) => kind === "community");
  const shown = made.filter(isShown);
  // The favourites filter is left out on purpose, since an empty list of favourites has a message
  // of its own. A search of nothing but spaces doesn't count as narrowing.
  const isNarrowed = search.trim() !== "" || motion !== "all";
  // Search and motion are asked about first. Someone with favourites who searches among them for
  // "cat" in vain is told that nothing matches, not that they have no favourites.
  const whyNone = () => {
    if (isNarrowed) return "No decoration matches that.";
    return show === "favorites" ? NO_FAVORITES : "No community decorations yet. Make the first one!";
  };
  return (
    <>
      <SearchField
        label="Search community decorations"
        placeholder="Search by name or maker"
        value={search}
        onValue={setSearch}
      />
      <div className="decoration-filters">
        <SegmentedChips label="Motion" options={MOTIONS} value={motion} onChange={setMotion} />
        {ids && <SegmentedChips label="Show" options={[ALL, FAVORITES]} value={show} onChange={setShow} />}
      </div>
      <fieldset className="decoration-grid" aria-label="Community decorations">
        {shown.map(({ id, name, creator }) => (
          <DecorationTile key={id} id={id} label={name} maker={creator?.username} context={tiles} />
        ))}
        {!catalog.data && catalog.loading && <span className="skeleton decoration-waiting" />}
      </fieldset>
      {catalog.data && shown.length === 0 && <p>{whyNone()}</p>}
    </>
  );
}
