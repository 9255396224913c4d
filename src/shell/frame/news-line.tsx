/** What the user should hear of in passing. It has a place of its own, where it covers nothing. */
import { ConnectionBanner } from "./connection-banner";
import { NoticeStack } from "./notice-stack";
import "./news-line.css";

export function NewsLine() {
  return (
    <div className="news-line">
      <ConnectionBanner />
      <NoticeStack />
    </div>
  );
}
