/** The picture of a group. */
import { path } from "../../application/api/path";
import { conversationChanged } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { cleanBody } from "../../media/metadata/clean-body";

/** The new picture shows at once, without waiting for the service to tell of it. */
export async function setGroupPhoto(engine: Engine, groupId: string, bytes: Uint8Array): Promise<void> {
  await engine.api.call("PUT", path`/v1/conversations/${groupId}/photo`, await cleanBody(bytes));
  await conversationChanged(engine, groupId);
}

export async function removeGroupPhoto(engine: Engine, groupId: string): Promise<void> {
  await engine.api.call("DELETE", path`/v1/conversations/${groupId}/photo`);
  await conversationChanged(engine, groupId);
}
