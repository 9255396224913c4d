/** Whether the user looks after the service itself. */
import * as v from "valibot";
import { record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";

const PlatformAnswer = record({ platformAdmin: v.boolean() });

async function fetchPlatformAdmin({ api }: ApiOwner): Promise<boolean> {
  return (await api.json("GET", "/v1/platform/me", PlatformAnswer)).platformAdmin;
}

/** Not before the service has said so. */
export function useIsStaff(): boolean {
  const engine = useEngine();
  return useOnlineData(() => fetchPlatformAdmin(engine), [engine]).data === true;
}
