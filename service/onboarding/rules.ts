/** The rules of a community, and the members' word that they keep to them. */
import * as v from "valibot";
import { COMMUNITY_RULES_LIMITS } from "../../contract/communities/community-rule-records";
import { signedInUser } from "../accounts/sessions";
import { syncChannels } from "../communities/letting-in";
import { ApiFailure } from "../failure";
import { withKeptIds } from "../kept-ids";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { visibleName } from "../names";
import { tellOtherDevices } from "../other-devices";
import { log } from "../rights/activity-log";
import { firstStepsTables, mustAgree, type RulesRecord, rulesOf, stepsOf } from "../rights/first-steps";
import { announceOrg } from "../rights/org-members";
import type { ConversationRecord, OrgRecord } from "../rights/records";
import { demand, type Standing, standingIn } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";

const { rules: mostRules, title, description } = COMMUNITY_RULES_LIMITS;

/**
 * A rule that was saved before brings its id along; one without an id is new.
 */
const rulesBody = v.object({
  channelId: v.nullable(v.string()),
  required: v.boolean(),
  rules: v.pipe(
    v.array(
      v.object({
        id: v.optional(v.string()),
        title: v.pipe(visibleName, v.maxLength(title)),
        description: v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(description))),
      }),
    ),
    v.maxLength(mostRules),
  ),
  baseRev,
});

export function rulesRoutes(service: Service): Routes {
  const { rules, steps } = firstStepsTables(service);
  return {
    "GET /v1/orgs/:org/rules": (call) => {
      const { user } = signedInUser(service, call);
      return describe(service, standingIn(service, call.param("org"), user.id));
    },

    "PUT /v1/orgs/:org/rules": async (call) => {
      // The revision is split off because the rest of the body is spread into the stored record
      // below.
      const { baseRev, ...body } = await call.json(rulesBody);
      const { user } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const { org, rights } = standing;
      demand(rights, "workspace.edit", "Only owners and admins can change the rules.");
      // Otherwise members would be held back until they agree to nothing.
      if (body.required && body.rules.length === 0) {
        const message = "Add a rule before asking members to agree.";
        throw new ApiFailure(400, "invalid_request", message);
      }
      const before = rulesOf(service, org.id);
      // Compares the same list that describe() makes rev from, both by way of listIn, so the two
      // can't drift apart.
      checkBase(baseRev, listIn(before));
      service.store.together(() => {
        // Only a newly chosen channel is checked. One that was archived after it was chosen
        // doesn't stop the rules from being saved with the same id. A refusal comes before the
        // rules are written.
        if (body.channelId !== null && body.channelId !== before.channelId) {
          openToAll(service, org, rulesChannel(service, org, body.channelId));
        }
        const kept = withKeptIds(body.rules, before.rules, "rule");
        // The community's id is the record's id, so there is one set of rules for each, and saving
        // replaces it whole.
        rules.put({ ...body, id: org.id, rules: kept, updatedAt: service.now() });
        log(service, org.id, user.id, { action: "org.update", detail: "rules" });
      });
      announceOrg(service, org.id);
      return describe(service, standing);
    },

    "POST /v1/orgs/:org/rules/agree": (call) => {
      const { user, session } = signedInUser(service, call);
      const standing = standingIn(service, call.param("org"), user.id);
      const known = stepsOf(service, standing);
      // Only the first agreement is written and told to the other devices. Later calls change
      // nothing and get the same time back. Saving other rules doesn't reset it, as that leaves
      // the steps alone.
      if (known.agreedAt === null) {
        steps.put({ ...known, agreedAt: service.now() });
        tellOtherDevices(service, user.id, session, { t: "org.updated" });
      }
      return describe(service, standing);
    },
  };
}

/** What is saved together. */
const listIn = ({ channelId, required, rules }: RulesRecord) => [channelId, required, rules];

function rulesChannel(service: Service, { id: orgId }: OrgRecord, channelId: string): ConversationRecord {
  const conversation = placeTables(service).conversations.get(channelId);
  // A missing conversation, or one that isn't a channel, gives an empty object here, and the check
  // for the text format then refuses it.
  const { kind, voice, format } = conversation?.channel ?? {};
  // Only PRIVATE is ruled out by kind; other kinds pass if the channel is in this community and
  // not archived.
  const isOpen = conversation?.orgId === orgId && !conversation.archived && kind !== "PRIVATE";
  if (isOpen && !voice && format === "text") return conversation;
  throw new ApiFailure(400, "invalid_request", "Choose a text channel that everybody sees.");
}

/** Everybody reads the rules, so nobody has to find and join their channel. */
function openToAll(service: Service, org: OrgRecord, { id, channel }: ConversationRecord): void {
  // Nothing to do when everybody is let in already.
  if (!channel || channel.autoJoin) return;
  // The other channel settings are carried over, since the update gets the channel as a whole.
  // Choosing another rules channel later doesn't turn autoJoin off again here.
  const changes = { channel: { ...channel, autoJoin: true } };
  // The updated record is handed on, not the one passed in, which still says that autoJoin is off.
  syncChannels(service, org, undefined, [placeTables(service).conversations.update(id, changes)]);
}

function describe(service: Service, standing: Standing) {
  const known = rulesOf(service, standing.org.id);
  const { channelId, required, rules, updatedAt } = known;
  // The stored id outlives its channel. A record that is gone gives undefined, which isn't false,
  // so a deleted channel counts as not there, just like an archived one.
  const isThere = channelId !== null && placeTables(service).conversations.get(channelId)?.archived === false;
  // The page sees null for a channel that is gone, while rev still comes from the stored id. It
  // can therefore send null back with that rev, which clears the id.
  return {
    channelId: isThere ? channelId : null,
    required,
    rules,
    rev: revisionOf(listIn(known)),
    updatedAt,
    agreedAt: stepsOf(service, standing).agreedAt,
    mustAgree: mustAgree(service, standing),
  };
}
