/** Links that start a new community from the plan of another. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { visibleName } from "../names";
import { log } from "../rights/activity-log";
import { announceOrg } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { demand, type Standing, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import { readableCode } from "../secrets";
import type { Service } from "../service";
import { type Blueprint, drawBlueprint } from "./blueprint";
import { STARTER_TEMPLATES } from "./starter-templates";

interface TemplateRecord {
  /** The code in its link. */
  id: string;
  orgId: string;
  name: string;
  uses: number;
  createdAt: number;
  updatedAt: number;
  blueprint: Blueprint;
}

const CODE_LENGTH = 12;

const nameBody = v.object({
  name: v.optional(v.pipe(visibleName, v.maxLength(100))),
});

function templateTable({ store }: Service) {
  return store.table<TemplateRecord>("templates");
}

export function templateRoutes(service: Service): Routes {
  const templates = templateTable(service);
  const edited = (call: Call): Standing => {
    const { user } = signedInUser(service, call);
    const standing = standingIn(service, call.param("org"), user.id);
    demand(standing.rights, "workspace.edit", "Only owners and admins can manage the community's template.");
    return standing;
  };
  const change = <T>({ org, userId }: Standing, detail: string, work: () => T): T => {
    const result = service.store.together(() => {
      log(service, org.id, userId, { action: "org.template", detail });
      return work();
    });
    announceOrg(service, org.id);
    return result;
  };
  const templateOf = ({ id }: OrgRecord) => templates.listBy("orgId", id)[0];

  return {
    "GET /v1/community-templates": (call) => {
      signedInUser(service, call);
      return { templates: STARTER_TEMPLATES };
    },

    "GET /v1/templates/:code": (call) => {
      signedInUser(service, call);
      const template = templates.get(call.param("code").toUpperCase());
      if (!template) throw new ApiFailure(404, "not_found", "This template link doesn't work any more.");
      return { template: describePlan(service, template) };
    },

    "GET /v1/orgs/:org/templates": (call) => {
      const { org } = edited(call);
      const template = templateOf(org);
      return { template: template ? describeOwn(service, org, template) : null };
    },

    "POST /v1/orgs/:org/templates": async (call) => {
      const { name } = await call.json(nameBody);
      const standing = edited(call);
      const { org } = standing;
      const known = templateOf(org);
      if (known) return { template: describeOwn(service, org, known) };
      const now = service.now();
      const template = change(standing, "created", () =>
        templates.put({
          id: readableCode(CODE_LENGTH),
          orgId: org.id,
          name: name ?? org.name,
          uses: 0,
          createdAt: now,
          updatedAt: now,
          blueprint: drawBlueprint(service, org),
        }),
      );
      return { template: describeOwn(service, org, template) };
    },

    "POST /v1/orgs/:org/templates/sync": (call) => {
      const standing = edited(call);
      const { org } = standing;
      const template = templateOf(org);
      if (!template) throw new ApiFailure(404, "not_found", "The community has no template any more.");
      const changes = { blueprint: drawBlueprint(service, org), updatedAt: service.now() };
      const synced = change(standing, "synced", () => templates.update(template.id, changes));
      return { template: describeOwn(service, org, synced) };
    },

    "DELETE /v1/orgs/:org/templates": (call) => {
      const standing = edited(call);
      const template = templateOf(standing.org);
      if (template) change(standing, "deleted", () => templates.remove(template.id));
      return { deleted: template !== undefined };
    },
  };
}

/** Null when there is no such link. */
export function takeTemplate(service: Service, code: string): Blueprint | null {
  const templates = templateTable(service);
  const template = templates.get(code.toUpperCase());
  if (!template) return null;
  return templates.update(template.id, { uses: template.uses + 1 }).blueprint;
}

/** For a community that ends. */
export function removeTemplatesOf(service: Service, orgId: string): void {
  templateTable(service).removeWhere((template) => template.orgId === orgId);
}

function describeOwn(service: Service, org: OrgRecord, template: TemplateRecord) {
  const { id: code, name, uses, createdAt, updatedAt, blueprint } = template;
  const outOfDate = JSON.stringify(drawBlueprint(service, org)) !== JSON.stringify(blueprint);
  return { code, name, uses, counts: countParts(blueprint), outOfDate, createdAt, updatedAt };
}

function describePlan(
  service: Service,
  { id: code, orgId, name, uses, updatedAt, blueprint }: TemplateRecord,
) {
  const source = orgTables(service).orgs.get(orgId);
  return {
    code,
    name,
    source: source ? { id: source.id, name: source.name, photoRev: source.photoRev } : null,
    uses,
    counts: countParts(blueprint),
    updatedAt,
    categories: blueprint.categories
      .filter(({ name: title, channels }) => title !== null || channels.length > 0)
      .map(({ name: title, channels }) => ({
        name: title,
        channels: channels.map(({ name: channel, topic = null, kind, voice, format }) => {
          return { name: channel, kind, voice, format, topic };
        }),
      })),
    roles: blueprint.roles.map(({ name: role, color }) => ({ name: role, color })),
  };
}

function countParts({ categories, roles }: Blueprint) {
  return {
    categories: categories.filter(({ name }) => name !== null).length,
    channels: categories.reduce((count, { channels }) => count + channels.length, 0),
    roles: roles.length,
  };
}
