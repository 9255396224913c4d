/** How worn collectibles colour a card: its ground, its banner, its edge, and a chip that names one. */
import type { Collectible, CollectibleCategory } from "../../../contract/people/collectible-records";
import type { ProfileStyle } from "../../../contract/people/people-records";
import { ServicePicture, useMeasuredAddress } from "../../application/ui/pictures/service-picture";
import { useReducedMotion } from "./motion";
import { themeColorsOf, themeCssVariables } from "./profile-theme";
import { collectibleAssetUrl } from "./user-avatar";

type Style = ProfileStyle | null | undefined;

/** The night sky behind most patterns. */
const DEEP = "#0b1224";

/**
 * The first match wins if several share a category; without a style or a list the answer is
 * undefined.
 */
function collectibleOfCategory(style: Style, category: CollectibleCategory): Collectible | undefined {
  return style?.collectibles?.find((collectible) => collectible.category === category);
}

/**
 * Needs nothing but the recipe, so it serves as the ground under a picture or in place of one.
 */
export function collectibleBackground({ recipe }: Pick<Collectible, "recipe">): string {
  const [first, second] = recipe.colors;
  // Each 20px tile is 19px clear and 1px tinted. The 33 is appended as hex alpha, 51 of 255 or
  // 20%, so "#fbbf24" becomes "#fbbf2433"; this works only for colours written with six hex
  // digits.
  const lines = (angle: number) =>
    `repeating-linear-gradient(${angle}deg, transparent 0 19px, ${first}33 19px 20px)`;
  // There is no default: under strict checks a new pattern makes this function fail to compile
  // until it has a case.
  switch (recipe.pattern) {
    case "solid":
      return `linear-gradient(135deg, ${first}, ${second})`;
    case "lyrax":
      return `radial-gradient(ellipse at 75% 20%, ${first} 0%, transparent 60%), linear-gradient(150deg, ${DEEP}, ${second})`;
    case "grid":
      return `${lines(0)}, ${lines(90)}, linear-gradient(135deg, ${DEEP}, ${second})`;
    case "prism":
      return `conic-gradient(from 35deg at 70% 20%, ${DEEP}, ${first}, ${second}, ${DEEP})`;
  }
}

/** Values for a card of class "profile-pop". */
function cardThemeStyle(style: Style, pictureUrl: string | null): Record<`--${string}`, string> {
  const background = collectibleOfCategory(style, "background");
  const theme = collectibleOfCategory(style, "profile-theme");
  // Keys are added just for what is worn, so the styles can tell an unset value from a set one.
  const values: Record<`--${string}`, string> = {};
  if (background) {
    // Without an address this is null, and the card falls back on the drawn pattern. The veil over
    // either has alphas d9 and e8, about 85% and 91%.
    const picture = pictureUrl && `url("${pictureUrl}")`;
    // The veil keeps the words readable, whatever the picture shows.
    values["--card-picture"] =
      `linear-gradient(${DEEP}d9, ${DEEP}e8), ${picture || collectibleBackground(background)}`;
  }
  if (theme) {
    const [edge, glow] = theme.recipe.colors;
    values["--card-edge"] = edge ?? "";
    // The 25 is hex alpha again, 37 of 255 or about 15%.
    values["--card-glow"] = `0 0 28px ${glow}25`;
  }
  return values;
}

/** The classes and values of a card in the colours that its person chose. */
export function useCardLook(style: Style): { className: string; vars: Record<`--${string}`, string> } {
  const isReduced = useReducedMotion();
  const theme = themeColorsOf(style);
  const background = collectibleOfCategory(style, "background");
  const assetId = background?.recipe.assetId;
  // Called with null when there is no asset, because a hook can't be skipped between renders. With
  // less motion the poster is asked for instead of the full picture.
  const pictureUrl = useMeasuredAddress(
    assetId ? collectibleAssetUrl(assetId, isReduced ? "poster" : "full") : null,
  );
  // Missing parts are falsy and drop out below: a person with a background but no theme gets
  // "profile-pop pictured".
  const classes = ["profile-pop", theme && "themed", background && "pictured"];
  // The collectibles are spread last, so they win wherever both sources set the same variable.
  return {
    className: classes.filter(Boolean).join(" "),
    vars: { ...themeCssVariables(theme), ...cardThemeStyle(style, pictureUrl) },
  };
}

export function CollectibleBanner({ style }: { style: Style }) {
  const isReduced = useReducedMotion();
  const banner = collectibleOfCategory(style, "banner");
  if (!banner) return null;
  // The drawn pattern is the background in either case, so a banner without an asset, or one whose
  // picture hasn't arrived, still shows its colours.
  const { assetId } = banner.recipe;
  return (
    <span className="collectible-banner" style={{ background: collectibleBackground(banner) }} aria-hidden>
      {assetId && (
        <ServicePicture
          src={collectibleAssetUrl(assetId, isReduced ? "poster" : "full")}
          alt=""
          decoding="async"
        />
      )}
    </span>
  );
}

export function CollectibleBadgeChip({ style }: { style: Style }) {
  const badge = collectibleOfCategory(style, "badge");
  if (!badge) return null;
  return (
    <span
      className="collectible-badge"
      style={{ borderColor: badge.recipe.colors[0] }}
      title={`Collectible: ${badge.name}`}
    >
      <span style={{ color: badge.recipe.colors[0] }} aria-hidden>
        ✦
      </span>{" "}
      {badge.name}
    </span>
  );
}
