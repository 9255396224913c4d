/** Opens the game of a community: from its own channel by a button, from everywhere else by the command. */
import { CaseSensitive } from "lucide-react";
import { useEffect, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { useServerFeature } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { wordyChannels } from "./wordy-api";
import { onWordyRequest, type WordyRequest } from "./wordy-command";

/**
 * The game's code is loaded on demand, not together with each channel's head.
 */
const WordyGameDialog = lazyDialog(() => import("./wordy-game-dialog"));

/**
 * The checks stand outside Launcher, so that its hooks ask for the game's channel and listen for
 * the command only in a community's channel with the feature on.
 */
export function WordyLaunchButton({ channel: { id, type, orgId } }: { channel: Conversation }) {
  const isOffered = useServerFeature("community-bots");
  return isOffered && type === "CHANNEL" && orgId ? <Launcher channelId={id} orgId={orgId} /> : null;
}

function Launcher({ channelId, orgId }: { channelId: string; orgId: string }) {
  // Until this is loaded, or where there is no game, channelId is undefined or null and matches no
  // channel, so no button shows.
  const { value } = useServed(wordyChannels, orgId);
  const [game, setGame] = useState<WordyRequest | null>(null);
  // The event goes through the window, so requests for other communities arrive here too and are
  // passed over. The returned function stops the listening when orgId changes or the channel is
  // left.
  useEffect(
    () =>
      onWordyRequest((request) => {
        if (request.orgId === orgId) setGame(request);
      }),
    [orgId],
  );
  return (
    <>
      {value?.channelId === channelId && (
        <button
          type="button"
          className="button secondary small"
          title="Play today's word privately"
          onClick={() => setGame({ orgId, guess: null })}
        >
          <CaseSensitive size={16} aria-hidden /> Play Wordy
        </button>
      )}
      {game && <WordyGameDialog orgId={orgId} firstGuess={game.guess} onClose={() => setGame(null)} />}
    </>
  );
}
