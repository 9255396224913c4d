import { serviceCache } from "../../application/state/service-cache";
import { fetchTickets } from "./tickets-api";

/** Those that this user may look into, by community. */
export const openTickets = serviceCache({ load: fetchTickets, follows: "communitiesRev" });
