/*
 * Holds the state of the profile form between the loaded record and the server. Each loaded record
 * is merged into `editing`, typing changes only the form inside it, and a save sends the changes,
 * merges the answer and loads the profile again. Callers get the state together with the actions
 * that may change it.
 */
import { useEffect, useEffectEvent, useState } from "react";
import { rename } from "../../application/api/account-api";
import type { Engine } from "../../application/engine/engine";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import type { AsyncData } from "../../application/ui/async-data";
import { type OwnUser, updateOwnUser } from "../../people/own-user";
import {
  afterSave,
  changesOf,
  NOT_LOADED,
  type OfferedFields,
  type ProfileEditing,
  type ProfileForm,
  receiveOwnUser,
  takeOver,
} from "./profile-form";

/**
 * How long the button says that it has saved.
 */
const SAVED_SHOWN_MS = 2000;

const describeFailure = describeWith("That didn't work. Try again.");

export function useProfileForm(own: AsyncData<OwnUser>, offered: OfferedFields) {
  const engine = useEngine();
  // Stays at `NOT_LOADED` until the first record arrives.
  const [editing, setEditing] = useState<ProfileEditing>(NOT_LOADED);
  const [isSaved, setSaved] = useState(false);
  const action = useAction(describeFailure);
  const { data: user, reload } = own;

  // During a save any record may be the one from before it. The profile is loaded again after each.
  const receive = useEffectEvent((record: OwnUser) => {
    if (!action.busy) setEditing((current) => receiveOwnUser(current, record));
  });
  useEffect(() => {
    if (user) receive(user);
  }, [user]);

  // Typing again ends the notice early, and the cleanup then stops the timer.
  useEffect(() => {
    if (!isSaved) return;
    const timer = setTimeout(() => setSaved(false), SAVED_SHOWN_MS);
    return () => clearTimeout(timer);
  }, [isSaved]);

  const save = async () => {
    if (!user) return;
    await action.run(async () => {
      // Remembers the form as it was sent, because the user may type on during the request;
      // `afterSave` gets both.
      const { form } = editing;
      const answer = await updateOwnUser(engine, changesOf(editing, user, offered));
      setEditing((current) => afterSave(current, form, answer));
      // The account keeps a name of its own, which has to follow the display name that the server
      // accepted.
      if (answer.displayName !== user.displayName) await renameAccount(engine, answer.displayName);
      // Comes last, so a failed update or rename doesn't show as saved.
      setSaved(true);
    });
    reload();
  };

  return {
    editing,
    isSaved,
    busy: action.busy,
    error: action.error,
    change: (patch: Partial<ProfileForm>) => {
      setSaved(false);
      // Builds on the current state, so that two quick changes don't undo each other.
      setEditing((current) => ({ ...current, form: { ...current.form, ...patch } }));
    },
    save: () => void save(),
    reset: () => {
      if (!user) return;
      // Puts the last loaded record in the draft's place at once; the reload below then looks for
      // a newer one.
      setEditing(takeOver(user));
      setSaved(false);
      action.setError(null);
      reload();
    },
    /** The profile that comes next takes the draft's place. */
    loadLatest: () => {
      setEditing((current) => ({ ...current, baseline: null }));
      reload();
    },
  };
}

/** Devices that sign in with their key alone have no account to rename. */
async function renameAccount(engine: Engine, name: string): Promise<void> {
  if (engine.device.account) await rename(engine, name);
}
