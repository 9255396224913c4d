/** The decorations that an artist made, for everybody to try on. */
import { useState } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useAsyncData } from "../../application/ui/data/async-data";
import { fetchDecorationsOf, saveProfileStyle } from "./collectibles-api";
import { StyledAvatar } from "./user-avatar";
import "./artist-decorations.css";

/**
 * Two people meet here: userId and name belong to the artist whose decorations are fetched, while
 * the avatars show the signed-in user, so that each decoration is seen on one's own face.
 */
export function ArtistDecorationsBox({ userId, name }: { userId: string; name: string }) {
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  const photoRev = useAppState((state) => (state.me ? state.users[state.me.userId]?.photoRev : null));
  const { data } = useAsyncData(() => fetchDecorationsOf(engine, userId), [engine, userId]);
  // Knows just what was put on in this box: it starts as null and isn't filled from the profile.
  const [wornId, setWornId] = useState<string | null>(null);
  const action = useAction();
  // Stands below the hooks, since React needs them called in the same order on every render. The
  // length test covers both a list that hasn't loaded and an empty one.
  if (!me || !data?.length) return null;
  const wear = async (decoration: string) => {
    // Saved first and marked second: a save that fails throws past setWornId, so the button
    // doesn't turn to "Wearing".
    await saveProfileStyle(engine, { decoration });
    setWornId(decoration);
  };
  return (
    <section>
      <h3>Decorations by {name}</h3>
      <div className="artist-decorations">
        {data.map((decoration) => (
          <div key={decoration.id}>
            <StyledAvatar
              userId={me.userId}
              name={me.displayName}
              colorIndex={me.avatarColor}
              photoRev={photoRev}
              decoration={decoration.id}
              size={48}
            />
            <span dir="auto">{decoration.name}</span>
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy || wornId === decoration.id}
              onClick={() => void action.run(() => wear(decoration.id))}
            >
              {wornId === decoration.id ? "Wearing" : "Wear"}
            </button>
          </div>
        ))}
      </div>
      {action.error && (
        <p className="banner error" role="alert">
          {action.error}
        </p>
      )}
    </section>
  );
}
