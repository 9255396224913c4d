/** The sealed files of messages: how they come, who may read them, and how long they stay. */
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { memberAccess } from "../rights/access";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { FileDisk } from "./disk";
import { FileAnswer, readRange } from "./file-answer";
import { isThere, markComplete, removeUnused, saveWithHistory, UNFINISHED_MS } from "./keeping";
import { ATTACHMENT_MAX_BYTES } from "./limits";
import { describeFile, type FileRecord, fileTables } from "./records";
import { demandStorage } from "./storage";
import { ticketRoutes } from "./tickets";
import { uploadRoutes } from "./uploads";

export function attachmentRoutes(service: Service): Routes {
  const disk = new FileDisk(service);
  const { files } = fileTables(service);

  const seenFile = (call: Call): FileRecord => {
    const { user } = signedInUser(service, call);
    const file = files.get(call.param("attachment"));
    if (!file || !isThere(file)) throw gone();
    memberAccess(service, file.conversationId, user.id);
    return file;
  };
  const send = (call: Call) => {
    const file = seenFile(call);
    return new FileAnswer(disk, file, readRange(call.request.headers.range, file.size));
  };

  return {
    ...uploadRoutes(service, disk),
    ...ticketRoutes(service, disk),

    "POST /v1/attachments": async (call) => {
      const conversationId = call.url.searchParams.get("conversationId") ?? "";
      const sender = () => {
        const { user } = signedInUser(service, call);
        return { userId: user.id, ...memberAccess(service, conversationId, user.id) };
      };
      sender(); // strangers don't get to fill the disk first
      removeUnused(service);
      return disk.receive(call.request, ATTACHMENT_MAX_BYTES, async (arrived) => {
        const { size, sha256 } = arrived;
        if (size === 0) throw new ApiFailure(400, "empty_file", "There is nothing in that file.");
        const { userId, conversation } = sender();
        demandStorage(service, conversation, size);
        const now = service.now();
        const file = files.put({
          id: newId("att"),
          conversationId,
          userId,
          size,
          sha256,
          partSize: size,
          isComplete: false,
          createdAt: now,
          checkAt: now + UNFINISHED_MS,
        });
        await arrived.keepAs(file.id, 1);
        sender(); // the conversation may be gone by now, and the file with it
        return describeFile(markComplete(service, file));
      });
    },

    "GET /v1/attachments/:attachment": send,
    "GET /media/attachments/:attachment": send,

    "POST /v1/attachments/:attachment/keep": (call) => {
      saveWithHistory(service, seenFile(call));
      return { kept: true, expiresAt: null };
    },
  };
}

function gone(): ApiFailure {
  return new ApiFailure(404, "not_found", "That file is no longer available.");
}
