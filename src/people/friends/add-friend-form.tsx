import { useState } from "react";
import { navigateTo } from "../../application/navigation/routes";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { ErrorBanner, Form, FormHeading, TextField } from "../../application/ui/forms/forms";
import { useText } from "../../i18n/text";
import { normalizeUsernameInput, requestConnection } from "../connections";
import type { FriendsPlace } from "./friend-lists";

export function AddFriendForm({ place }: { place: FriendsPlace }) {
  const engine = useEngine();
  const text = useText();
  const ownUsername = useAppState(({ me }) => me?.username);
  const [typed, setTyped] = useState("");
  const [error, setError] = useState<string | null>(null);
  const send = () => {
    const username = normalizeUsernameInput(typed);
    setError(username ? null : "Type their username, like @halvik.");
    if (!username) return;
    // From the button: a mistyped name is corrected there.
    document.activeElement?.closest("form")?.querySelector("input")?.focus();
    const request = async () => {
      await requestConnection(engine, { username });
      setTyped((now) => (now === typed ? "" : now));
    };
    place.run(request, `Friend request sent to @${username}. You'll be connected when they accept.`);
  };
  return (
    <Form onSubmit={send}>
      <FormHeading title="Add Friend" sub="You can add friends with their Vantro username." />
      <TextField
        label="Username"
        placeholder="Their username, like @halvik"
        autoComplete="off"
        value={typed}
        onValue={setTyped}
        first
      />
      <ErrorBanner text={error} />
      <button type="submit" className="button" disabled={place.busy || typed.trim() === ""}>
        Send Friend Request
      </button>
      {ownUsername && (
        <p className="muted">
          {text("friends_own_username", { username: `@${ownUsername}` })}{" "}
          <button
            type="button"
            className="link-button"
            onClick={() => navigateTo({ section: "settings", settingsPage: "account" })}
          >
            {text("friends_change_username")}
          </button>
        </p>
      )}
    </Form>
  );
}
