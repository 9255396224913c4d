/** What a front page shows of a newcomer's first steps: where the rules are read, and the questions that give roles. */
import { type Question, questionsOf, rulesOf, stepsOf } from "../rights/first-steps";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import type { Visitor } from "./visitor";

/**
 * The channel is named only if it is among those open to the visitor. Otherwise the answer is
 * null, just as when no channel is set.
 */
export function describeRulesChannel(service: Service, { org, channels }: Visitor) {
  const { channelId } = rulesOf(service, org.id);
  return channels.some(({ id }) => id === channelId) ? { channelId } : null;
}

/** Guests can't have roles. */
export function describeRoleChoice(service: Service, { org, standing }: Visitor) {
  const { enabled, prompts } = questionsOf(service, org.id);
  // A visitor who isn't a member has no standing and gets no questions either.
  if (!enabled || !standing || standing.role === "GUEST") return { prompts: [], answered: [] };
  // Described before the filter, because archived and missing roles drop out here. A question
  // whose last role was archived then disappears, while an option without roles stays if another
  // option of its question gives one.
  const described = prompts.map((prompt) => describeQuestion(service, prompt));
  return {
    prompts: described.filter(({ options }) => options.some(({ roles }) => roles.length > 0)),
    answered: stepsOf(service, standing).answers ?? [],
  };
}

function describeQuestion(service: Service, { id, title, single, options }: Question) {
  const table = orgTables(service).roles;
  const rolesOf = (given: Question["options"][number]["roles"]) =>
    given.flatMap((one) => {
      const role = table.get(one.id);
      return role && !role.archived ? { id: role.id, name: role.name, color: role.color } : [];
    });
  const described = options.map(({ id, title, emoji, roles }) => ({
    id,
    title,
    emoji,
    roles: rolesOf(roles),
  }));
  return { id, title, single, options: described };
}
