/*
 * Puts the list of threads into a panel of its own, passing on everything but onClose.
 */
import { Panel, PanelBody } from "../panel";
import type { PanelProps } from "../panel-place";
import { ThreadsList } from "./threads-list";

export default function ThreadsPanel({ onClose, ...place }: PanelProps) {
  return (
    <Panel title="Threads" onClose={onClose}>
      <PanelBody>
        <ThreadsList {...place} />
      </PanelBody>
    </Panel>
  );
}
