/** When a screen can't be loaded or drawn, says so in its place instead of leaving the window blank. */
import { Component, type ReactNode } from "react";
import { errorMessageOr } from "../readable-error";
import { SignedOutScreen } from "./status-screens";

export class CrashBoundary extends Component<{ children: ReactNode }, { message: string | null }> {
  override state = { message: null };

  static getDerivedStateFromError(error: unknown) {
    return { message: errorMessageOr(error, "Something went wrong. Try again.") };
  }

  override render() {
    const { message } = this.state;
    if (message === null) return this.props.children;
    // Only a new page loads the code anew.
    return <SignedOutScreen message={message} onLinkAgain={() => window.location.reload()} />;
  }
}
