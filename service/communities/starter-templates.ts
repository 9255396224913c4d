/** The plans that a new community can begin with. */
import type { Blueprint, PlannedChannel } from "./blueprint";

const announcements: PlannedChannel = { name: "announcements", kind: "ANNOUNCEMENT" };
const forum = (name: string): PlannedChannel => ({ name, format: "forum" });
const voice = (name: string): PlannedChannel => ({ name, voice: true });
const text = (...names: string[]): PlannedChannel[] => names.map((name) => ({ name }));

const STARTERS: Readonly<Record<string, Readonly<Record<string, PlannedChannel[]>>>> = {
  starter: {
    Information: [...text("welcome"), announcements],
    Community: [...text("general", "introductions"), voice("Lounge")],
  },
  friends: {
    Chat: text("general", "photos", "plans"),
    Voice: [voice("Hangout")],
  },
  gaming: {
    Information: [...text("welcome"), announcements],
    Games: [...text("general", "looking-for-group"), forum("clips")],
    Voice: [voice("Squad 1"), voice("Squad 2")],
  },
  study: {
    Information: [announcements],
    Studying: [...text("general", "homework-help"), forum("resources"), voice("Study room")],
  },
  club: {
    Information: [...text("welcome"), announcements],
    Club: [...text("general", "introductions"), forum("ideas"), voice("Meeting room")],
  },
};

/** Colleagues begin with a single place to talk. */
export const TEAM_BLUEPRINT = blueprintOf({ General: text("general") });

export const DEFAULT_STARTER = "starter";

export function starterBlueprint(id: string): Blueprint | null {
  const categories = Object.hasOwn(STARTERS, id) ? STARTERS[id] : undefined;
  return categories ? blueprintOf(categories) : null;
}

function blueprintOf(categories: Readonly<Record<string, PlannedChannel[]>>): Blueprint {
  return {
    everyone: null,
    roles: [],
    categories: Object.entries(categories).map(([name, channels]) => ({ name, overwrites: [], channels })),
  };
}

export const STARTER_TEMPLATES = Object.entries(STARTERS).map(([id, categories]) => ({
  id,
  categories: Object.entries(categories).map(([name, channels]) => ({
    name,
    channels: channels.map((channel) => ({
      name: channel.name,
      voice: channel.voice ?? false,
      format: channel.format ?? "text",
      kind: channel.kind ?? "PUBLIC",
    })),
  })),
}));
