/** What is being tried on from the collection. Closing the studio drops it. */
import { useEffect, useEffectEvent, useState } from "react";
import {
  COLLECTIBLE_CATEGORIES,
  type CollectibleCatalogItem,
  type CollectibleCategory,
} from "../../../../contract/people/collectible-records";
import { DEFAULT_PROFILE_STYLE, equipCollectible } from "../../../../contract/people/profile-style";
import { describeWith } from "../../../application/readable-error";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { useOnlineData } from "../../../application/ui/data/online-data";
import {
  applyCollectibleSlots,
  claimCollectible,
  fetchCollectibleInventory,
  fetchProfileCustomization,
  type ProfileCustomization,
  setCollectibleFavorite,
} from "../../../people/look/collectibles-api";

/**
 * Gives the fallback text for a failed save, claim or favourite change in this hook.
 */
const describeFailure = describeWith("Couldn't save this change.");

type Slots = Partial<Record<CollectibleCategory, string | null>>;

/**
 * An explicit null for each category, unlike an empty object: applied after undress, it takes
 * everything off, where {} would leave each category as it was.
 */
const EMPTY_SLOTS: Slots = Object.fromEntries(COLLECTIBLE_CATEGORIES.map((category) => [category, null]));

export function useCollectiblesStudio() {
  const engine = useEngine();
  const revision = useAppState((state) => state.accountRev);
  const [saved, setSaved] = useState<ProfileCustomization | null>(null);
  const [style, setStyle] = useState(DEFAULT_PROFILE_STYLE);
  /** Categories that weren't touched stay as they are; null wears nothing. */
  const [slots, setSlots] = useState<Slots>({});
  const [selected, setSelected] = useState<CollectibleCatalogItem | null>(null);
  const [status, setStatus] = useState("");
  const action = useAction(describeFailure);

  // Makes a fetched or just saved look the new baseline. Its styleRevision goes along with the
  // next apply, and emptying slots turns isDirty false.
  const startFrom = (customization: ProfileCustomization) => {
    setSaved(customization);
    setStyle(customization.profileStyle ?? DEFAULT_PROFILE_STYLE);
    setSlots({});
  };
  const firstLook = useOnlineData(() => fetchProfileCustomization(engine), [engine]);
  // startFrom is a new function on each render. As a plain dependency it would rerun the effect
  // every time and wipe the slots being tried on.
  const begin = useEffectEvent(startFrom);
  useEffect(() => {
    if (firstLook.data) begin(firstLook.data);
  }, [firstLook.data]);

  // A new accountRev refreshes what is owned but not the look, so slots that are being tried on
  // survive it.
  const inventory = useOnlineData(() => fetchCollectibleInventory(engine), [engine, revision]);
  const ownedItems = inventory.data?.inventory ?? [];
  const owned = new Map(ownedItems.map((item) => [item.decoration_id, item.is_favorite !== 0]));
  // Null slots need no ownership, so they are left out. With no ids left, ownsAll is true.
  const chosenIds = Object.values(slots).filter((id) => typeof id === "string");

  // The old message goes first, and the new one comes only after the step has succeeded. A step
  // that throws leaves the status empty.
  const act = (done: string, step: () => Promise<void>) =>
    void action.run(async () => {
      setStatus("");
      await step();
      setStatus(done);
    });
  return {
    style,
    slots,
    selected,
    setSelected,
    /** The ids of owned items, with whether each is a favourite. */
    owned,
    status,
    busy: action.busy,
    error: action.error ?? firstLook.error ?? inventory.error,
    isLoaded: saved !== null,
    isDirty: Object.keys(slots).length > 0,
    ownsAll: chosenIds.every((id) => owned.has(id)),
    // Style is what the user sees and slots is what apply sends, so both must change together. A
    // null item puts null into the slot.
    tryOn: (category: CollectibleCategory, item: CollectibleCatalogItem | null) => {
      setSelected(item);
      setStyle((current) => equipCollectible(current, item, category));
      setSlots((current) => ({ ...current, [category]: item?.id ?? null }));
    },
    undress: () => {
      // Starts from the saved style rather than the one on screen, then equips null in each
      // category in turn.
      const start = saved?.profileStyle ?? DEFAULT_PROFILE_STYLE;
      setStyle(
        COLLECTIBLE_CATEGORIES.reduce((look, category) => equipCollectible(look, null, category), start),
      );
      setSlots(EMPTY_SLOTS);
      setSelected(null);
    },
    apply: () =>
      act("Your look is saved across your devices.", async () => {
        if (saved) startFrom(await applyCollectibleSlots(engine, saved.styleRevision, slots));
      }),
    reload: () =>
      act("Latest look loaded.", async () => {
        // The fetch comes before any state changes, so if it fails, the slots being tried on are
        // kept.
        startFrom(await fetchProfileCustomization(engine));
        setSelected(null);
        inventory.reload();
      }),
    claim: (id: string) =>
      act("Added to your inventory. Apply your look when ready.", async () => {
        await claimCollectible(engine, id);
        inventory.reload();
      }),
    setFavorite: (id: string, on: boolean) =>
      act("", async () => {
        await setCollectibleFavorite(engine, id, on);
        inventory.reload();
      }),
  };
}

export type CollectiblesStudioState = ReturnType<typeof useCollectiblesStudio>;
