/*
 * Tells in fixed sentences where messages, files and the session are kept; only the last one
 * depends on the device.
 */
import { useEngine } from "../../application/state/engine-context";
import { Card } from "../../application/ui/settings/settings-card";

export function DataPlaceCard() {
  // Only whether there is an account matters here, nothing in it is shown. With one, the last
  // point speaks of a kept session and a password; without, of a token in memory and the device
  // key.
  const { account } = useEngine().device;
  return (
    <Card title="Where your data lives">
      <ul className="privacy-points">
        <li>
          Your messages, files and settings are stored on Vantro's servers, so every device you sign in to
          shows the same chats. They travel over encrypted connections.
        </li>
        <li>This computer keeps only what signs it in. Nothing to back up, and nothing lost if it is.</li>
        <li>
          {account
            ? "Your session is kept encrypted under a key this page can use but not read; if it ends, Vantro asks for your password again. Your password itself is never stored."
            : "The session token is held in memory only; each visit signs in again with the device key."}
        </li>
      </ul>
    </Card>
  );
}
