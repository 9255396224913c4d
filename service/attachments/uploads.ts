/** Taking large files: signed addresses for their parts, which stay until the file is complete or given up. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { memberAccess } from "../rights/access";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import type { FileDisk } from "./disk";
import { markComplete, removeFiles, removeUnused, UNFINISHED_MS } from "./keeping";
import { ATTACHMENT_MAX_BYTES, PART_BYTES } from "./limits";
import { describeFile, type FileRecord, fileTables, type PartRecord, partCount, sizeOfPart } from "./records";
import { demandStorage } from "./storage";
import { signUpload } from "./tickets";

const sha256 = v.pipe(v.string(), v.regex(/^[A-Za-z0-9+/]{43}=$/));
const integer = v.pipe(v.number(), v.safeInteger(), v.minValue(1));

const startBody = v.object({ conversationId: v.string(), size: integer, sha256 });
const signBody = v.object({
  parts: v.pipe(v.array(v.object({ n: integer, size: integer, sha256 })), v.minLength(1), v.maxLength(100)),
});
const completeBody = v.object({
  parts: v.optional(v.array(v.object({ n: integer, etag: v.string(), sha256 }))),
});

export function uploadRoutes(service: Service, disk: FileDisk): Routes {
  const { files, partsOf } = fileTables(service);

  const ownUpload = (call: Call): FileRecord => {
    const { user } = signedInUser(service, call);
    const file = files.get(call.param("upload"));
    if (file?.userId !== user.id) throw new ApiFailure(404, "upload_not_found", "That upload has ended.");
    return file;
  };
  const sign = (call: Call, { id, size, sha256 }: FileRecord) =>
    signUpload(service, call, { uploadId: id, n: 1, size, sha256 });

  return {
    "POST /v1/attachments/uploads": async (call) => {
      const { conversationId, size, sha256 } = await call.json(startBody);
      const { user } = signedInUser(service, call);
      const { conversation } = memberAccess(service, conversationId, user.id);
      if (size > ATTACHMENT_MAX_BYTES) {
        throw new ApiFailure(413, "too_large", "That file is too large.", { limit: ATTACHMENT_MAX_BYTES });
      }
      demandStorage(service, conversation, size);
      removeUnused(service);
      const now = service.now();
      const file = files.put({
        id: newId("att"),
        conversationId,
        userId: user.id,
        size,
        sha256,
        partSize: Math.min(size, PART_BYTES),
        isComplete: false,
        createdAt: now,
        checkAt: now + UNFINISHED_MS,
      });
      const { id: uploadId, partSize, checkAt: expiresAt } = file;
      const count = partCount(file);
      if (count === 1) return { mode: "single", uploadId, upload: sign(call, file), expiresAt };
      return { mode: "multipart", uploadId, partSize, partCount: count, expiresAt };
    },

    "POST /v1/attachments/uploads/:upload/url": (call) => ({ upload: sign(call, ownUpload(call)) }),

    "POST /v1/attachments/uploads/:upload/parts": async (call) => {
      const asked = await call.json(signBody);
      const file = ownUpload(call);
      const signed = asked.parts.map((part) => {
        if (part.n > partCount(file) || part.size !== sizeOfPart(file, part.n)) {
          throw new ApiFailure(400, "invalid_part", "The file has no such part.");
        }
        return { n: part.n, upload: signUpload(service, call, { uploadId: file.id, ...part }) };
      });
      return { parts: signed };
    },

    "GET /v1/attachments/uploads/:upload/parts": (call) => {
      const stored = partsOf.list({ uploadId: ownUpload(call).id });
      return { parts: stored.map(({ n, size, sha256 }) => ({ n, etag: sha256, size, sha256 })) };
    },

    "POST /v1/attachments/uploads/:upload/complete": async (call) => {
      const { parts: named } = await call.json(completeBody);
      const file = ownUpload(call);
      // The answer to an earlier attempt may have been lost.
      if (file.isComplete) return describeFile(file);
      const count = partCount(file);
      const stored = partsOf.list({ uploadId: file.id });
      const isNamed = ({ n, sha256 }: PartRecord) =>
        !named || named.some((part) => part.n === n && part.sha256 === sha256);
      if (stored.length < count || !stored.every(isNamed)) {
        const code = count === 1 ? "not_uploaded" : "upload_incomplete";
        throw new ApiFailure(409, code, "Some of the file is missing. Send it again.");
      }
      const hash = count > 1 ? await disk.hashOf(file) : file.sha256;
      if (hash !== file.sha256) {
        removeFiles(service, [file]);
        throw new ApiFailure(422, "file_damaged", "The file arrived damaged. Send it again.");
      }
      return describeFile(markComplete(service, ownUpload(call)));
    },

    "DELETE /v1/attachments/uploads/:upload": (call) => {
      const file = ownUpload(call);
      if (!file.isComplete) removeFiles(service, [file]);
      return { ok: true };
    },
  };
}
