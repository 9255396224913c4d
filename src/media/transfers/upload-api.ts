/** The service's side of sending a file: it hands out addresses for the bytes and makes a file of them. */
import * as v from "valibot";
import { orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

/** A request that the service has signed: whoever has the address may send these bytes there. */
const SignedUpload = record({
  method: v.literal("PUT"),
  url: v.pipe(v.string(), v.url()),
  headers: v.optional(v.record(v.string(), v.string()), {}),
  expiresAt: v.number(),
});
export type SignedUpload = v.InferOutput<typeof SignedUpload>;

const positive = v.pipe(v.number(), v.safeInteger(), v.minValue(1));

const UploadSession = v.variant("mode", [
  record({
    mode: v.literal("single"),
    uploadId: v.string(),
    upload: SignedUpload,
    expiresAt: v.number(),
  }),
  record({
    mode: v.literal("multipart"),
    uploadId: v.string(),
    partSize: positive,
    partCount: positive,
    expiresAt: v.number(),
  }),
]);
export type UploadSession = v.InferOutput<typeof UploadSession>;

export const UploadResult = record({ id: v.string(), size: v.number(), expiresAt: orNull(v.number()) });

const UrlAnswer = record({ upload: SignedUpload });
const PartUrlsAnswer = record({ parts: v.array(record({ n: v.number(), upload: SignedUpload })) });

const StoredPart = record({ n: positive, etag: v.string(), size: positive, sha256: orNull(v.string()) });
export type StoredPart = v.InferOutput<typeof StoredPart>;
const StoredPartsAnswer = record({ parts: v.array(StoredPart) });

/** One part, as the service is told at the end. */
export interface UploadedPart {
  n: number;
  etag: string;
  sha256: string;
}

export interface PartToSign {
  n: number;
  size: number;
  sha256: string;
}

/** The requests about one upload, all ending with the same signal. */
export class UploadApi {
  constructor(
    private readonly owner: ApiOwner,
    private readonly signal?: AbortSignal,
  ) {}

  start(conversationId: string, size: number, sha256: string): Promise<UploadSession> {
    return this.json("POST", "/v1/attachments/uploads", UploadSession, { conversationId, size, sha256 });
  }

  async freshUrl(uploadId: string): Promise<SignedUpload> {
    const address = path`/v1/attachments/uploads/${uploadId}/url`;
    return (await this.json("POST", address, UrlAnswer, {})).upload;
  }

  async signPart(uploadId: string, part: PartToSign): Promise<SignedUpload | undefined> {
    const address = path`/v1/attachments/uploads/${uploadId}/parts`;
    const { parts } = await this.json("POST", address, PartUrlsAnswer, { parts: [part] });
    return parts.find(({ n }) => n === part.n)?.upload;
  }

  async storedParts(uploadId: string): Promise<StoredPart[]> {
    return (await this.json("GET", path`/v1/attachments/uploads/${uploadId}/parts`, StoredPartsAnswer)).parts;
  }

  /** Answers the id of the file. */
  async complete(uploadId: string, parts?: readonly UploadedPart[]): Promise<string> {
    const address = path`/v1/attachments/uploads/${uploadId}/complete`;
    return (await this.json("POST", address, UploadResult, parts ? { parts } : {})).id;
  }

  private json<Schema extends v.GenericSchema>(
    method: string,
    address: string,
    schema: Schema,
    body?: object,
  ) {
    return this.owner.api.json(method, address, schema, { body, signal: this.signal });
  }
}

/** The service drops what it has of an upload. It would do so in the end by itself. */
export async function discardUpload({ api }: ApiOwner, uploadId: string): Promise<void> {
  await api.call("DELETE", path`/v1/attachments/uploads/${uploadId}`).catch(() => {});
}
