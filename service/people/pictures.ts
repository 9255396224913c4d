/** A person's photo, moving avatar and banner. */
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import {
  answerPicture,
  keepBytes,
  keepPicture,
  nextRevision,
  pictureType,
  removePicture,
  withSent,
} from "../pictures";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { isClip, pictureForm } from "./picture-form";
import { changeProfile, type ProfileRecord, profileOf } from "./records";
import { sightOf } from "./sight";

const MB = 1024 * 1024;
const LARGEST_PHOTO = MB / 2;
const LARGEST_STILL_BANNER = MB;
const LARGEST_MOVING_BANNER = 6 * MB;
const LARGEST_MOVING_AVATAR = 4 * MB;
const LARGEST_CLIP = 12 * MB;

const bannerId = (userId: string) => `${userId} banner`;
const avatarId = (userId: string) => `${userId} avatar`;

export function pictureRoutes(service: Service): Routes {
  const change = (call: Call, work: (profile: ProfileRecord) => Partial<ProfileRecord>) => {
    const { user } = signedInUser(service, call);
    service.store.together(() => changeProfile(service, user.id, work(profileOf(service, user.id))));
    announcePerson(service, user.id);
    return { ok: true };
  };
  /** The id of somebody whose pictures this viewer may see. */
  const shownId = (call: Call) => {
    const { user } = signedInUser(service, call);
    const id = call.param("id");
    // Pictures of groups and communities lie beside these, by their own ids.
    if (service.users.get(id) && sightOf(service, id, user.id).sees("photo")) return id;
    throw new ApiFailure(404, "not_found", "There is no picture.");
  };
  return {
    "GET /v1/users/:id/photo": (call) => answerPicture(service, shownId(call)),
    "PUT /v1/users/me/photo": async (call) => {
      const bytes = await call.bytes(LARGEST_PHOTO);
      return change(call, ({ id, photoRev }) => {
        keepPicture(service, id, "face", bytes);
        return { photoRev: nextRevision(service, photoRev) };
      });
    },
    "DELETE /v1/users/me/photo": (call) =>
      change(call, ({ id }) => {
        removePicture(service, id);
        return { photoRev: null };
      }),

    "GET /v1/users/:id/avatar-media": (call) => answerPicture(service, avatarId(shownId(call))),
    "GET /v1/users/:id/avatar-poster": (call) => {
      shownId(call);
      // Clips are kept as they come: a still picture of one would take a decoder. The photo stands in.
      throw new ApiFailure(404, "not_found", "There is no picture.");
    },
    "PUT /v1/users/me/avatar-media": async (call) => {
      const bytes = await call.bytes(LARGEST_CLIP);
      const kind = avatarKind(bytes);
      return withSent(service, bytes, (sent) =>
        change(call, ({ id, avatarMedia }) => {
          if (kind === "video") keepBytes(service, avatarId(id), "video/mp4", sent);
          else keepPicture(service, avatarId(id), "face", sent);
          return { avatarMedia: { kind, rev: nextRevision(service, avatarMedia?.rev ?? null) } };
        }),
      );
    },
    "DELETE /v1/users/me/avatar-media": (call) =>
      change(call, ({ id }) => {
        removePicture(service, avatarId(id));
        return { avatarMedia: null };
      }),

    "GET /v1/users/:id/profile-banner": (call) => answerPicture(service, bannerId(shownId(call))),
    "PUT /v1/users/me/profile-banner": async (call) => {
      const bytes = await call.bytes(LARGEST_MOVING_BANNER);
      const kind = bannerKind(bytes);
      return withSent(service, bytes, (sent) =>
        change(call, ({ id, profileBanner }) => {
          keepPicture(service, bannerId(id), "banner", sent);
          return { profileBanner: { kind, rev: nextRevision(service, profileBanner?.rev ?? null) } };
        }),
      );
    },
    "DELETE /v1/users/me/profile-banner": (call) =>
      change(call, ({ id }) => {
        removePicture(service, bannerId(id));
        return { profileBanner: null };
      }),
  };
}

function avatarKind(bytes: Buffer): "gif" | "webp" | "video" {
  if (isClip(bytes)) return "video";
  const form = pictureForm(bytes);
  if (!form || form.kind === "png") {
    throw new ApiFailure(400, "invalid_picture", "A moving avatar is a GIF, a WebP or a short video.");
  }
  checkSize(bytes, LARGEST_MOVING_AVATAR);
  return form.kind;
}

function bannerKind(bytes: Buffer): "jpeg" | "gif" | "webp" {
  const type = pictureType(bytes);
  if (type === "image/gif") return "gif";
  if (type === "image/webp") return "webp";
  if (type === "image/png")
    throw new ApiFailure(400, "invalid_picture", "A banner is a JPEG, a GIF or a WebP.");
  checkSize(bytes, LARGEST_STILL_BANNER);
  return "jpeg";
}

function checkSize({ length }: Buffer, limit: number): void {
  if (length > limit) throw new ApiFailure(413, "too_large", "That picture is too large.", { limit });
}

/** For an account that ends. */
export function removePictures(service: Service, userId: string): void {
  for (const id of [userId, avatarId(userId), bannerId(userId)]) removePicture(service, id);
}
