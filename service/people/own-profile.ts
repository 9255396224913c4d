/** The fields of one's own profile, and who may see them. */
import * as v from "valibot";
import { bareUsername, birthdayProblem, usernameProblem } from "../../contract/accounts/name-rules";
import { HOUR_MS } from "../../contract/time/durations";
import { displayName } from "../accounts/fields";
import type { UserRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { holdUsername, isUsernameTaken } from "../accounts/usernames";
import { ApiFailure } from "../failure";
import { moment } from "../moment";
import { nameOrBlank, visibleName } from "../names";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { describeOwn } from "./describe";
import { besidesStatus } from "./lasting-status";
import { AUDIENCES, changeProfile, PRIVACY_FIELDS, type ProfileRecord, profileOf } from "./records";

const USERNAME_CHANGE_MS = HOUR_MS;

/** A text that may be taken away; what is blank counts as none. Lengths are those that people see. */
function line(longest: number, form: v.GenericSchema<string> = v.pipe(v.string(), v.trim())) {
  return v.nullable(
    v.pipe(
      form,
      v.check((text) => [...text].length <= longest),
      v.transform((text) => text || null),
    ),
  );
}

const link = v.object({
  label: v.pipe(visibleName, v.maxLength(40)),
  url: v.pipe(v.string(), v.trim(), v.maxLength(300), v.regex(/^https:\/\/\S+\.\S+$/), v.url()),
});

const changeBody = v.partial(
  v.object({
    baseProfileRevision: v.string(),
    displayName,
    username: v.pipe(v.string(), v.maxLength(100)),
    statusText: line(140),
    statusEmoji: line(16),
    statusExpiresAt: v.nullable(moment),
    notificationsPausedUntil: v.nullable(moment),
    firstName: line(40, nameOrBlank),
    lastName: line(40, nameOrBlank),
    birthday: line(10),
    phone: line(40),
    pronouns: line(40),
    aboutMe: line(300),
    links: v.pipe(v.array(link), v.maxLength(5)),
  }),
);

const audience = v.picklist(AUDIENCES);
const privacyBody = v.partial(v.object(Object.fromEntries(PRIVACY_FIELDS.map((field) => [field, audience]))));

export function ownProfileRoutes(service: Service): Routes {
  return {
    "GET /v1/users/me": async (call) => ({
      user: await describeOwn(service, signedInUser(service, call).user),
    }),

    "PATCH /v1/users/me": async (call) => {
      const body = await call.json(changeBody);
      const { user } = signedInUser(service, call);
      const { baseProfileRevision, username, displayName = user.displayName, ...fields } = body;
      const profile = profileOf(service, user.id);
      if (baseProfileRevision !== undefined && baseProfileRevision !== String(profile.profileRev)) {
        const message = "Your profile was changed on another device. Load it again first.";
        throw new ApiFailure(409, "stale_profile", message);
      }
      const problem = fields.birthday ? birthdayProblem(fields.birthday, service.now()) : null;
      if (problem) throw new ApiFailure(400, "invalid_birthday", problem);
      if (fields.phone) fields.phone = phoneNumber(fields.phone);
      const names = { displayName, username: newUsername(service, user, profile, username) };
      // A pause is no change of the profile: drafts on other devices go on.
      const isPause = Object.keys(body).join() === "notificationsPausedUntil";
      const profileRev = profile.profileRev + (isPause ? 0 : 1);
      const isRenamed = names.username !== user.username;
      const usernameChangedAt = isRenamed ? service.now() : profile.usernameChangedAt;
      const renamed = service.store.together(() => {
        changeProfile(service, user.id, {
          ...fields,
          ...besidesStatus(profile, fields),
          profileRev,
          usernameChangedAt,
        });
        if (isRenamed) holdUsername(service, user);
        return service.users.update(user.id, names);
      });
      announcePerson(service, user.id);
      return { user: await describeOwn(service, renamed) };
    },

    "PUT /v1/users/me/privacy": async (call) => {
      const changes = await call.json(privacyBody);
      const { user } = signedInUser(service, call);
      const privacy = { ...profileOf(service, user.id).privacy, ...changes };
      changeProfile(service, user.id, { privacy });
      announcePerson(service, user.id);
      return { privacy };
    },
  };
}

/** Other people's messages name somebody by it, so it can't change all the time. */
function newUsername(
  service: Service,
  user: UserRecord,
  { usernameChangedAt }: ProfileRecord,
  typed: string | undefined,
): string {
  const username = typed === undefined ? user.username : bareUsername(typed);
  if (username === user.username) return username;
  const problem = usernameProblem(username);
  if (problem) throw new ApiFailure(400, "invalid_username", problem);
  if (isUsernameTaken(service, username, user.id)) {
    throw new ApiFailure(409, "username_taken", "Somebody else has that username.");
  }
  const wait = (usernameChangedAt ?? 0) + USERNAME_CHANGE_MS - service.now();
  if (wait > 0) {
    const message = "You can change your username once an hour.";
    throw new ApiFailure(429, "username_changed_lately", message, undefined, wait / 1000);
  }
  return username;
}

function phoneNumber(typed: string): string {
  const number = typed.replace(/[\s()-]/g, "");
  if (/^\+[1-9]\d{6,14}$/.test(number)) return number;
  throw new ApiFailure(400, "invalid_phone", "Start the phone number with + and the country code.");
}
