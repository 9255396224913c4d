/*
 * Draws the tiles of the collectibles grid: one that empties a category and one for each item. The
 * tiles keep no state; they read what is owned and tried on from the shared `studio` and call back
 * into it, so a press shows up once the studio's state has changed. An item's terms come from
 * `wayToOwn`, and its picture from its asset or, failing that, from its recipe.
 */
import { Ban, Check, Lock, Star } from "lucide-react";
import type {
  CollectibleCatalogItem,
  CollectibleCategory,
} from "../../../../contract/people/collectible-records";
import { DEFAULT_PROFILE_STYLE, equipCollectible } from "../../../../contract/people/profile-style";
import { ServicePicture } from "../../../application/ui/pictures/service-picture";
import { collectibleBackground } from "../../../people/look/collectible-look";
import { collectibleAssetUrl, StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import { wayToOwn } from "./collectible-terms";
import type { CollectiblesStudioState } from "./use-collectibles-studio";

interface DefaultTileProps {
  category: CollectibleCategory;
  studio: CollectiblesStudioState;
}

/**
 * Passing `null` to `tryOn` empties the category's slot. The tile counts as pressed when that slot
 * is exactly `null`.
 */
export function DefaultTile({ category, studio }: DefaultTileProps) {
  return (
    <div className="studio-tile">
      <button
        type="button"
        className="studio-try"
        aria-pressed={studio.slots[category] === null}
        disabled={!studio.isLoaded}
        onClick={() => studio.tryOn(category, null)}
      >
        <span className="studio-art">
          <Ban size={28} aria-hidden />
        </span>
        <strong>Default</strong>
        <small>Unequip this category</small>
      </button>
    </div>
  );
}

interface CollectibleTileProps {
  item: CollectibleCatalogItem;
  studio: CollectiblesStudioState;
}

/**
 * Two buttons sit side by side because HTML allows no button inside another. Trying on needs only
 * a loaded studio, so items not owned can be previewed; the star needs ownership.
 */
export function CollectibleTile({ item, studio }: CollectibleTileProps) {
  const { id, name, category, rarity, isFeatured } = item;
  // `owned` maps an id to whether it is a favorite, so having the key already means owned. An item
  // mapped to `false` is owned but not starred; one without an entry is neither.
  const isOwned = studio.owned.has(id);
  const isFavorite = studio.owned.get(id) === true;
  // Looks at the previewed style, so an item that is merely tried on counts as worn.
  // `collectibles` may be absent, which counts as not worn.
  const isWorn = studio.style.collectibles?.some((worn) => worn.id === id) === true;
  return (
    <div className={`studio-tile ${rarity}`}>
      <button
        type="button"
        className="studio-try"
        aria-pressed={isWorn}
        disabled={!studio.isLoaded}
        onClick={() => studio.tryOn(category, item)}
      >
        <span className="studio-art">
          <Art item={item} />
        </span>
        <strong dir="auto">{name}</strong>
        <small className="studio-rarity">
          {rarity}
          {isFeatured && " · Featured"}
        </small>
        <Ownership item={item} isOwned={isOwned} />
      </button>
      <button
        type="button"
        className="icon-button decoration-star"
        aria-label={`${isFavorite ? "Unfavorite" : "Favorite"} ${name}`}
        aria-pressed={isFavorite}
        title={isOwned ? "Favorite" : "Collect to favorite"}
        disabled={!isOwned || studio.busy}
        onClick={() => studio.setFavorite(id, !isFavorite)}
      >
        <Star size={14} fill={isFavorite ? "currentColor" : "none"} aria-hidden />
      </button>
    </div>
  );
}

/**
 * Ownership comes first, so an owned item never shows its price. Otherwise a free item reads "Free
 * to collect", and one priced at 300 in `EMBERS` reads "300 Embers" beside a lock.
 */
function Ownership({ item, isOwned }: { item: CollectibleCatalogItem; isOwned: boolean }) {
  const way = wayToOwn(item);
  if (isOwned) {
    return (
      <small>
        <Check size={12} aria-hidden /> Owned
      </small>
    );
  }
  if (!way) return <small>Free to collect</small>;
  return (
    <small>
      <Lock size={12} aria-hidden /> {way.line}
    </small>
  );
}

/**
 * An asset wins over anything drawn from the recipe. Without one, frames and effects are shown on
 * a sample avatar and badges as a star in the recipe's first color.
 */
function Art({ item }: { item: CollectibleCatalogItem }) {
  const { category, recipe } = item;
  if (recipe.assetId) {
    return <ServicePicture src={collectibleAssetUrl(recipe.assetId, "thumbnail")} alt="" loading="lazy" />;
  }
  switch (category) {
    case "avatar-frame":
    case "avatar-effect":
      return (
        <StyledAvatar
          userId=""
          name="V"
          colorIndex={1}
          decoration={recipe.frame}
          collectibles={[item]}
          size={56}
        />
      );
    // Starts from the default style, so the sample shows this item's effect and nothing of the
    // user's own look.
    case "name-effect":
      return <StyledName name="Vantro" style={equipCollectible(DEFAULT_PROFILE_STYLE, item, category)} />;
    case "badge":
      return <span style={{ color: recipe.colors[0] }}>✦</span>;
    // Takes the remaining categories: backgrounds, banners, card themes and ambient effects, which
    // are all shown as a patch of background.
    default:
      return <span className="studio-pattern" style={{ background: collectibleBackground(item) }} />;
  }
}
