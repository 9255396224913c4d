/** The decorations that people made, and how far each has come. */
import type { Service } from "../../service";

/** The picture lies with the others, under the same id. */
export interface DecorationRecord {
  /** "c_" and 16 letters and digits. */
  id: string;
  userId: string;
  name: string;
  isMoving: boolean;
  createdAt: number;
  /** Until the review is over and the maker was told. */
  isWaiting?: boolean;
}

/** Here the form of a picture is all that there is to review, and that was looked at when it came. */
const REVIEW_MS = 60_000;

export function decorationTable({ store }: Service) {
  const decorations = store.largeTable<DecorationRecord>("decorations");
  return {
    decorations,
    decorationsByAge: decorations.index("createdAt"),
    decorationsWaiting: decorations.index("isWaiting", "createdAt"),
    decorationsOf: decorations.index("userId", "createdAt"),
  };
}

/** What came before this time has been looked at. */
export function reviewedUntil(service: Service) {
  return { createdAt: service.now() - REVIEW_MS };
}

export function isReviewed(service: Service, { createdAt }: DecorationRecord): boolean {
  return createdAt < reviewedUntil(service).createdAt;
}

export function isArtist(service: Service, userId: string): boolean {
  return decorationTable(service).decorationsOf.count({ userId }, { before: reviewedUntil(service) }) > 0;
}
