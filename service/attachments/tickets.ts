/** Signed addresses: whoever has one may send exactly the bytes that it was made for, and needs no other right. */
import * as v from "valibot";
import { HOUR_MS } from "../../contract/time/durations";
import { ApiFailure, refusalOf } from "../failure";
import { Answer, type Call } from "../http";
import type { Routes } from "../router";
import type { Service } from "../service";
import type { FileDisk } from "./disk";
import { fileTables } from "./records";

const VALID_MS = HOUR_MS;
const PATH = "/v1/attachments/parts";
/** The page sends the bytes from its own origin straight to this one. The ticket is the right to do so, not the origin. */
const FOR_PAGES = {
  "access-control-allow-origin": "*",
  "access-control-allow-methods": "PUT",
  "access-control-allow-headers": "content-type",
};

const Ticket = v.object({
  uploadId: v.string(),
  n: v.number(),
  size: v.number(),
  sha256: v.string(),
  expiresAt: v.number(),
});
type Ticket = v.InferOutput<typeof Ticket>;

export function signUpload(service: Service, { origin }: Call, part: Omit<Ticket, "expiresAt">) {
  const expiresAt = service.now() + VALID_MS;
  const ticket = service.vault.seal(JSON.stringify({ ...part, expiresAt }));
  const url = `${origin}${PATH}?${new URLSearchParams({ ticket })}`;
  return { method: "PUT", url, headers: {}, expiresAt };
}

export function ticketRoutes(service: Service, disk: FileDisk): Routes {
  return {
    [`OPTIONS ${PATH}`]: () => new Answer(204, FOR_PAGES, Buffer.alloc(0)),

    [`PUT ${PATH}`]: async (call) => {
      try {
        await takePart(service, disk, call, readTicket(service, call));
        return Answer.json({ ok: true }, 200, FOR_PAGES);
      } catch (error) {
        const refusal = refusalOf(error);
        if (!refusal) throw error;
        const { status, headers, body } = Answer.failure(refusal);
        return new Answer(status, { ...headers, ...FOR_PAGES }, body);
      }
    },
  };
}

function readTicket(service: Service, { url }: Call): Ticket {
  let ticket: Ticket | null = null;
  try {
    ticket = v.parse(Ticket, JSON.parse(service.vault.open(url.searchParams.get("ticket") ?? "")));
  } catch {
    // Made up, or from before the service's key was replaced.
  }
  if (!ticket || ticket.expiresAt <= service.now()) throw refused();
  return ticket;
}

/** The client asks for a fresh address then. */
function refused(): ApiFailure {
  return new ApiFailure(403, "ticket_refused", "This address doesn't take these bytes.");
}

async function takePart(
  service: Service,
  disk: FileDisk,
  { request }: Call,
  { uploadId, n, size, sha256 }: Ticket,
): Promise<void> {
  const { files, parts } = fileTables(service);
  await disk.receive(request, size, async (arrived) => {
    const file = files.get(uploadId);
    if (!file || arrived.size !== size || arrived.sha256 !== sha256) throw refused();
    if (file.isComplete) throw new ApiFailure(412, "already_stored", "That file is here already.");
    await arrived.keepAs(uploadId, n);
    if (files.get(uploadId)) parts.put({ id: `${uploadId}:${n}`, uploadId, n, size, sha256 });
    else await disk.remove(uploadId); // its sender has given it up
  });
}
