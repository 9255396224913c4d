/** Finds communities for people who look for company: by what these say of themselves, the largest first. */
import { everyWordFinder, textFinder } from "../../contract/text/searching";
import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import { pageOf, wordsOf } from "../list-queries";
import { countOnline } from "../lobby/people";
import { questionsOf } from "../moderation/applications";
import { countPeople } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { Standings } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { isOfficial, LISTED_FROM_MEMBERS, type ListingRecord, listingObstacle, listingOf } from "./listing";

const PAGE = 24;
const LONGEST = { words: 60, tag: 24 };
/** Counting the people of thousands of communities for every word that is typed would hold up everybody else. */
const SIZE_HOLDS_MS = 60_000;

/**
 * Both discover addresses share one handler, so they can't drift apart.
 */
export function findingRoutes(service: Service): Routes {
  // The whole list is found and sorted anew for each request and only then cut into a page. The
  // costlier details, such as who is online, are gathered just for the communities on that page.
  const find = (call: Call) => {
    const { user } = signedInUser(service, call);
    const query = call.url.searchParams;
    // Lower case here, because the tag is compared exactly with those in the listing.
    const tag = wordsOf(query, LONGEST.tag, "tag").toLowerCase();
    const found = findListed(service, wordsOf(query, LONGEST.words), tag);
    const { items, nextCursor } = pageOf(found, query, PAGE);
    return { communities: items.map((listed) => describe(service, listed, user.id)), nextCursor };
  };
  return {
    "GET /v1/discover": find,
    "GET /v1/communities/discover": find,
    // Nobody evaluates on this machine what people look at.
    "POST /v1/discover/:org/click": (call) => {
      // Called for the sign-in alone; the community in the address isn't read.
      signedInUser(service, call);
      return { recorded: false };
    },
  };
}

/**
 * What sorting and describing need, worked out once for each community so that the comparisons
 * don't look anything up.
 */
interface Listed {
  org: OrgRecord;
  listing: ListingRecord;
  size: number;
  isOfficial: boolean;
  /** The words stand in its name, not only in what it says of itself. */
  isNamed: boolean;
}

/**
 * Visibility and words are tested first, so that people are counted only in communities that
 * match. The obstacle is tested after that because it depends on the size. Equal entries keep the
 * order of the table, as sorting is stable.
 */
function findListed(service: Service, words: string, tag: string): Listed[] {
  const isFound = everyWordFinder(words);
  const isNamed = textFinder(words);
  const isMeant = ({ id, name, description }: OrgRecord) => {
    // What the listing says takes the place of the community's own description, which is searched
    // only where the listing has none.
    const listing = listingOf(service, id);
    if (tag !== "" && !listing.tags.includes(tag)) return false;
    return isFound(name, listing.description ?? description, ...listing.tags);
  };
  return orgTables(service)
    .orgs.filter((org) => org.visibility === "public" && isMeant(org))
    .map((org) => ({
      org,
      listing: listingOf(service, org.id),
      size: sizeOf(service, org.id),
      isOfficial: isOfficial(service, org),
      isNamed: isNamed(org.name),
    }))
    .filter(({ org, size }) => listingObstacle(service, org, size) === null)
    .sort(
      (one, other) =>
        Number(other.isOfficial) - Number(one.isOfficial) ||
        Number(other.isNamed) - Number(one.isNamed) ||
        other.size - one.size,
    );
}

/**
 * Held apart for each service, and weakly, so that the counts go when their service does.
 */
const sizes = new WeakMap<Service, Map<string, { count: number; countedAt: number }>>();

/**
 * Gives a size that may be up to a minute old, but only if it was large enough to be listed. A
 * count taken at 0 ms is still used at 59,999 ms and taken again at 60,000. Smaller ones are
 * counted anew each time. So a community that shrinks can stay listed until its count runs out,
 * and the order can lag behind the member count shown, which is always fresh.
 */
function sizeOf(service: Service, orgId: string): number {
  const known = sizes.get(service) ?? new Map();
  sizes.set(service, known);
  const size = known.get(orgId);
  const holds = size && service.now() - size.countedAt < SIZE_HOLDS_MS;
  // The member who makes a community large enough brings it in at once.
  if (holds && size.count >= LISTED_FROM_MEMBERS) return size.count;
  const count = countPeople(service, orgId);
  known.set(orgId, { count, countedAt: service.now() });
  return count;
}

/** For a community that ends. */
export function forgetSize(service: Service, orgId: string): void {
  // There is no map yet if nobody has searched. Otherwise the entry would stay as long as the
  // service, since nothing else here takes one out.
  sizes.get(service)?.delete(orgId);
}

/**
 * Names each field that goes out, so a new one in the record stays inside until it is added here.
 * Whether the viewer has joined is looked up for that user.
 */
function describe(service: Service, { org, listing, isOfficial: official }: Listed, userId: string) {
  const { id, name, photoRev, accent, bannerRev, joinPolicy } = org;
  return {
    id,
    name,
    description: listing.description ?? org.description,
    memberCount: countPeople(service, id),
    photoRev,
    accent,
    bannerRev,
    joinPolicy,
    applications: questionsOf(service, org) !== null,
    joined: new Standings(service, userId).in(id) !== null,
    tags: listing.tags,
    onlineCount: countOnline(service, id),
    official,
  };
}
