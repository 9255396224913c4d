import type { CreatorApplication } from "./creators-api";
import { CREATOR_PLATFORM_LABELS, type CreatorPlatform } from "./platforms";

export const CREATOR_STATUS_LABELS: Readonly<Record<CreatorApplication["status"], string>> = {
  pending: "Waiting for review",
  approved: "Approved",
  rejected: "Turned down",
  unknown: "Unknown",
};

export function platformOptions(platforms: readonly CreatorPlatform[]) {
  return platforms.map((value) => ({ value, label: CREATOR_PLATFORM_LABELS[value] }));
}
