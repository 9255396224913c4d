/** How somebody comes to own a collectible, in words. */
import type { CollectibleCatalogItem } from "../../../../contract/people/collectible-records";
import { entryOf } from "../../../../contract/reading/entry-of";

type Terms = Pick<CollectibleCatalogItem, "acquisitionType" | "currency" | "price">;

interface Way {
  /** On the item's tile. */
  line: string;
  /** Beside its description. */
  detail: string;
}

/** Null for what anybody may collect. */
export function wayToOwn({ acquisitionType, currency, price }: Terms): Way | null {
  if (acquisitionType === "free") return null;
  if (acquisitionType === "event") return { line: "Event reward", detail: "Awarded through a Vantro event." };
  const detail = "Purchases are not available for this item yet.";
  return { line: currency === "EMBERS" ? `${price} Embers` : "Not available yet", detail };
}

const PLATFORM_LABELS: Readonly<Record<string, string>> = {
  web: "Web",
  android: "Android",
  windows: "Windows",
  macos: "macOS",
};

export function platformsText(platforms: readonly string[]): string {
  return platforms.flatMap((platform) => entryOf(PLATFORM_LABELS, platform) ?? []).join(" · ");
}
