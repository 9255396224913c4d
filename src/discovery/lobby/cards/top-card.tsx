/** What stands over all other cards: a line about the community, and the first places to go. */
import { Hash } from "lucide-react";
import { useEngine } from "../../../application/state/engine-context";
import { openLobbyChannel } from "../lobby-channels";
import { useLobby } from "../lobby-context";
import type { LobbyButton as Button } from "../lobby-draft";
import { LobbyCard } from "./lobby-card";
import { WebLink } from "./web-link";
import "./top-card.css";

export function LobbyTopCard() {
  const { view, editor, editing } = useLobby();
  // A tagline of nothing but spaces becomes an empty string here and counts as none.
  const tagline = view.settings.tagline?.trim();
  // Buttons without a label are dropped before the places are counted. With the labels "" and "Our
  // site", the second button is therefore the first one shown and gets the prominent style.
  const buttons = view.settings.buttons.filter(({ label }) => label.trim() !== "");
  const isEmpty = !tagline && buttons.length === 0;
  // While the page is being edited the empty card stays, because its button is the way into the
  // fields for it.
  if (isEmpty && !editing) return null;
  return (
    <LobbyCard id="top" status={isEmpty ? "empty" : "ok"}>
      {isEmpty && (
        <>
          <p>A line about your community and a few buttons: a channel to start in, your site, anything.</p>
          <button
            type="button"
            className="button secondary small"
            onClick={() => editor?.show({ selected: "top" })}
          >
            Write it
          </button>
        </>
      )}
      {tagline && (
        <p className="top-card-tagline" dir="auto">
          {tagline}
        </p>
      )}
      {buttons.length > 0 && (
        <div className="top-card-buttons">
          {buttons.map((button, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a button is only its place in the row
            <LobbyButton key={place} button={button} isFirst={place === 0} />
          ))}
        </div>
      )}
    </LobbyCard>
  );
}

function LobbyButton({ button, isFirst }: { button: Button; isFirst: boolean }) {
  const engine = useEngine();
  const { label, url, channelId } = button;
  // Only the first button shown goes without the "secondary" class, which is what makes it stand
  // out in the row.
  const className = isFirst ? "button" : "button secondary";
  // A channel wins over an address if a button has both. With neither, nothing is drawn, even
  // though the button has a label and was counted as one of the card's buttons.
  if (!channelId) return url && <WebLink url={url} className={className} label={label} />;
  return (
    <button type="button" className={className} onClick={() => void openLobbyChannel(engine, channelId)}>
      <Hash size={16} aria-hidden />
      <span dir="auto">{label}</span>
    </button>
  );
}
