/** The way of every picture and clip to the service, outside of messages: nobody learns from it where it was made. */
import type { ApiRequestOptions, SendableBytes } from "../../application/api/api";
import { withoutMetadata } from "./without-metadata";

export async function cleanBody(bytes: Uint8Array): Promise<Pick<ApiRequestOptions, "raw">> {
  const clean = await withoutMetadata(new File([new Uint8Array(bytes)], ""));
  return { raw: new Uint8Array(await clean.arrayBuffer()) as Uint8Array as SendableBytes };
}
