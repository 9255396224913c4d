/** What moderators of a community can do with the people of a voice channel beyond the call itself. */
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import type { MenuGroup } from "../../../application/ui/menus/menu";
import { reloadCommunityChannels } from "../../../community/channels/channel-lists";
import { disconnectVoiceMember, setVoiceMemberMuted } from "../../../community/moderation/moderation-api";
import { setStageSpeaker } from "../../../community/moderation/safety";
import { holdsPermission, useCommunityAccess } from "../../../community/permissions/access";

/**
 * The answers a people list needs about the current call's channel, worked out anew on each render
 * from the state.
 */
export interface StageModeration {
  /** Only speakers talk here. */
  isStage: boolean;
  /**
   * True on stages only; muting and disconnecting hang on community permissions instead.
   */
  canModerate: boolean;
  speakerIds: readonly string[];
  /** For somebody else than the user. */
  entriesFor(userId: string): MenuGroup;
}

/**
 * Reads the channel of the user's current call and derives from it what they may do. Without a
 * call or a known channel, the defaults below make isStage and canModerate false and the speaker
 * list empty.
 */
export function useStageModeration(): StageModeration {
  const engine = useEngine();
  const channel = useAppState(({ call, conversations }) => conversations[call.conversationId ?? ""]);
  const isModerator = useAppState(({ call }) => call.canModerate);
  const isOffered = useServerFeature("community-safety");
  const { id = "", canManage = false, options } = channel ?? {};
  // Stays null for conversations that aren't channels, and this one value then switches off both
  // the stage and the menu entries.
  const orgId = (channel?.type === "CHANNEL" && channel.orgId) || null;
  const access = useCommunityAccess(orgId);
  // Denies while access is null, so nothing is offered on a guess, and denies everything when the
  // server lacks the feature.
  const may = (key: string) => isOffered && access !== null && holdsPermission(access, key);

  const isStage = orgId !== null && options?.stage === true;
  // Either the call's own word or the right to manage the channel is enough, but only where the
  // channel is a stage.
  const canModerate = isStage && (isModerator || canManage);
  const speakerIds = options?.speakerIds ?? [];
  return {
    isStage,
    canModerate,
    speakerIds,
    // Builds the entries for one person. Each part is false when the right for it is missing, so
    // one list covers every mix of rights.
    entriesFor(userId) {
      if (!orgId) return [];
      // The action completes the error text: "mute them" becomes "Couldn't mute them. Try again."
      // Catching here keeps a failed request from ending as an unhandled rejection.
      const entry = (label: string, action: string, step: () => Promise<unknown>) => ({
        label,
        onSelect: () => void step().catch(() => engine.notice("error", `Couldn't ${action}. Try again.`)),
      });
      // The order matters: speakerIds comes from the channel record, so the channels are reloaded
      // only after the server has taken the change. The entry can then switch between "Let them
      // speak" and "Move to audience".
      const speak = async (speaks: boolean) => {
        await setStageSpeaker(engine, id, userId, speaks);
        await reloadCommunityChannels(engine, orgId);
      };
      // Whether the person is muted already isn't read here, which is why both muting and unmuting
      // are offered.
      const mute = (muted: boolean) => setVoiceMemberMuted(engine, orgId, userId, muted);
      return [
        canModerate &&
          (speakerIds.includes(userId)
            ? entry("Move to audience", "move them to the audience", () => speak(false))
            : entry("Let them speak", "let them speak", () => speak(true))),
        may("voice.mute_members") && [
          entry("Server mute", "mute them", () => mute(true)),
          entry("Server unmute", "unmute them", () => mute(false)),
        ],
        may("voice.move_members") &&
          entry("Disconnect", "disconnect them", () => disconnectVoiceMember(engine, orgId, userId)),
      ];
    },
  };
}
