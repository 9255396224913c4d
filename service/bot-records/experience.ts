/** How much members have taken part, where a bot counts it. */
import type { Service } from "../service";

interface ExperienceRecord {
  /** The community's and the user's. */
  id: string;
  orgId: string;
  userId: string;
  xp: number;
  /** When it last grew. */
  gainedAt: number;
}

export function experienceTables({ store }: Pick<Service, "store">) {
  const experience = store.largeTable<ExperienceRecord>("experience");
  return {
    experience,
    experienceIn: experience.index("orgId", "xp"),
    experienceOf: experience.index("userId"),
  };
}
