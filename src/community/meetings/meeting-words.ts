/** What the screens call a meeting: in communities it is an event. */
import { useCommunityChannelsEnabled } from "../../application/state/engine-context";

const EVENTS = {
  about: "Events happen in the community's voice rooms",
  none: "No events in the next 30 days.",
  schedule: "Schedule an event",
  edit: "Edit event",
  create: "Create event",
  preview: "Event preview",
} as const;

const MEETINGS = {
  about: "Meetings happen in the community's voice rooms",
  none: "No meetings in the next 30 days.",
  schedule: "Schedule a meeting",
  edit: "Edit meeting",
  create: "Create meeting",
  preview: "Meeting preview",
} as const;

export function useMeetingWords(): typeof EVENTS | typeof MEETINGS {
  return useCommunityChannelsEnabled() ? EVENTS : MEETINGS;
}
