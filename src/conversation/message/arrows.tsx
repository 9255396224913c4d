/** The arrows that stand for answering and handing on. They point along the line, and so turn with the language. */
import { Forward, type LucideProps, Reply } from "lucide-react";

export function ReplyArrow(props: LucideProps) {
  return <Reply className="turns" {...props} />;
}

export function ForwardArrow(props: LucideProps) {
  return <Forward className="turns" {...props} />;
}
