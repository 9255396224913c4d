/** What the service measures of itself. */
import { record } from "../../../contract/reading/record";
import { ServiceHealth } from "../../../contract/service-health";
import { ApiError, type ApiOwner } from "../../application/api/api";

const NOT_REPORTED =
  "This server doesn't report its health yet: it needs a Vantro API with operations reporting.";

export async function fetchServiceHealth({ api }: ApiOwner): Promise<ServiceHealth> {
  try {
    return (await api.json("GET", "/v1/admin/health", record({ health: ServiceHealth }))).health;
  } catch (error) {
    // Only a 404 is taken to mean that the server lacks this route. Other failures, also those
    // that aren't an `ApiError`, pass through unchanged, so the page shows their own message.
    if (!(error instanceof ApiError) || error.status !== 404) throw error;
    throw new ApiError(404, "not_supported", NOT_REPORTED);
  }
}
