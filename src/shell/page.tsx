import { FailedState } from "../application/ui/empty-state";

/** What a screen shows while it loads, and when it can't be loaded. */
export const PAGE = {
  loading: <main aria-busy />,
  failed: (retry: () => void) => (
    <main>
      <FailedState onRetry={retry} />
    </main>
  ),
};
