import { expect, test } from "vitest";
import { makeEngine } from "../../testing/engine";
import { byId, knownUsers, makeConversation, makeUser } from "../../testing/records";
import { describeConversation } from "./describe-conversation";

test("a call is named after the place or person, and says what the user may do in it", async () => {
  const members = [makeUser("me"), makeUser("ben", { avatarColor: 4 })];
  const engine = await makeEngine({
    state: {
      users: knownUsers(makeUser("ben", { displayName: "Benny" })),
      conversations: byId(
        makeConversation("dm", { members }),
        makeConversation("notes", { members: members.slice(0, 1) }),
        makeConversation("group", { type: "GROUP", canManage: true }),
        makeConversation("stage", {
          type: "CHANNEL",
          name: "stage",
          voice: true,
          canManage: true,
          canSpeak: false,
        }),
      ),
    },
  });
  const alone = { isGroup: false, colorIndex: 0, voiceRoom: false, canModerate: false, listenOnly: false };
  const expected = {
    dm: { ...alone, title: "Benny", colorIndex: 4 },
    notes: { ...alone, title: "Call" },
    gone: { ...alone, title: "Call" },
    group: { ...alone, title: "Group", isGroup: true },
    stage: {
      title: "#stage",
      isGroup: true,
      colorIndex: 0,
      voiceRoom: true,
      canModerate: true,
      listenOnly: true,
    },
  };
  for (const [id, place] of Object.entries(expected)) expect(describeConversation(engine, id)).toEqual(place);
});
