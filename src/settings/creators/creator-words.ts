/*
 * Turns the statuses, applications and platforms of creators into the words and options that the
 * interface shows.
 */
import { CREATOR_PLATFORM_LABELS, type CreatorPlatform } from "../../../contract/accounts/creator-platforms";
import { formatTimeAgo, inText } from "../../i18n/dates";
import type { CreatorApplication } from "./creators-api";

/**
 * The Record type demands a label for each status, including "unknown", which stands for one that
 * the app can't read.
 */
export const CREATOR_STATUS_LABELS: Readonly<Record<CreatorApplication["status"], string>> = {
  pending: "Waiting for review",
  approved: "Approved",
  rejected: "Turned down",
  unknown: "Unknown",
};

/** When an application was sent, and why it was turned down. */
export function describeApplication({
  status,
  reason,
  createdAt,
}: Pick<CreatorApplication, "status" | "reason" | "createdAt">): string {
  // The reason is left out for any other status, even if one was sent, and also when it is null or
  // empty.
  const why = status === "rejected" && reason ? ` · ${reason}` : "";
  return `Sent ${inText(formatTimeAgo(createdAt))}${why}`;
}

/**
 * Keeps the given order, so the caller decides which platform is listed first.
 */
export function platformOptions(platforms: readonly CreatorPlatform[]) {
  return platforms.map((value) => ({ value, label: CREATOR_PLATFORM_LABELS[value] }));
}
