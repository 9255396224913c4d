/** What the user is typing and picking on their profile page, so that the preview shows it before anything is saved. */
import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from "react";
import type { ProfileStyle } from "../../../contract/people/people-records";

export interface ProfileDraft {
  /** Empty texts of these two stand for what is saved. */
  displayName: string;
  username: string;
  pronouns: string;
  aboutMe: string;
  /** Null until the look has been loaded. */
  style: ProfileStyle | null;
}

interface SharedDraft {
  draft: ProfileDraft;
  update: (patch: Partial<ProfileDraft>) => void;
}

const EMPTY_DRAFT: ProfileDraft = { displayName: "", username: "", pronouns: "", aboutMe: "", style: null };

const DraftContext = createContext<SharedDraft | null>(null);

export function ProfileDraftProvider({ children }: { children: ReactNode }) {
  const [draft, setDraft] = useState(EMPTY_DRAFT);
  const update = useCallback(
    (patch: Partial<ProfileDraft>) => setDraft((current) => ({ ...current, ...patch })),
    [],
  );
  const shared = useMemo(() => ({ draft, update }), [draft, update]);
  return <DraftContext value={shared}>{children}</DraftContext>;
}

/** Null outside of the provider: then nothing is shared. */
export function useProfileDraft(): SharedDraft | null {
  return useContext(DraftContext);
}
