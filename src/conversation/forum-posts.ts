/** The posts of a forum channel: what they are called, and which are shown in which order. */
import { cleanLine } from "../../contract/text/cutting";
import { textFinder } from "../../contract/text/searching";
import type { LocalMessage } from "../application/messages/local-message";
import { givenTitle, threadTitleOf } from "../application/messages/threads";

export const FORUM_TITLE_MAX = 120;
export const FORUM_TAGS_MAX = 5;
const GUIDELINE_LINES = 3;

export interface ForumPost {
  root: LocalMessage;
  replies: number;
  lastActivity: number;
}

export type ForumSort = "latest" | "newest";

type Post = Pick<LocalMessage, "rich" | "text" | "editedAt">;

export function forumPostTitle(post: Post): string {
  return cleanLine(threadTitleOf(givenTitle(post), post.text, ""), FORUM_TITLE_MAX);
}

/** The text without the title that it begins with. */
export function forumPostBody(post: Post): string {
  const title = forumPostTitle(post);
  return post.text.startsWith(title) ? post.text.slice(title.length).trimStart() : post.text;
}

export function joinForumPost(title: string, body: string): string {
  return [title.trim(), body.trim()].filter(Boolean).join("\n\n");
}

/** The replies to one post, as the service counts them. */
interface ThreadActivity {
  replyCount: number;
  lastReplyTs?: number | null;
}

/** `threads` knows also of replies that this device hasn't loaded. */
export function rankForumPosts(
  messages: readonly LocalMessage[],
  threads: ReadonlyMap<string, ThreadActivity>,
  sort: ForumSort,
): ForumPost[] {
  const loaded = new Map<string, { count: number; last: number }>();
  for (const { threadRootId, deleted, sortTs } of messages) {
    if (threadRootId === null || deleted) continue;
    const { count, last } = loaded.get(threadRootId) ?? { count: 0, last: 0 };
    loaded.set(threadRootId, { count: count + 1, last: Math.max(last, sortTs) });
  }
  const posts = messages
    .filter(({ kind, threadRootId, deleted }) => kind === "text" && threadRootId === null && !deleted)
    .map((root) => {
      const { count = 0, last = 0 } = loaded.get(root.id) ?? {};
      const { replyCount = 0, lastReplyTs } = threads.get(root.id) ?? {};
      return {
        root,
        replies: Math.max(replyCount, count),
        lastActivity: Math.max(root.sortTs, last, lastReplyTs ?? 0),
      };
    });
  const timeOf = ({ root, lastActivity }: ForumPost) => (sort === "latest" ? lastActivity : root.sortTs);
  return posts.sort((one, other) => timeOf(other) - timeOf(one));
}

interface ForumFilter {
  words: string;
  /** Tag ids. */
  tags: readonly string[];
  /** A post needs all of the tags, and not just one. */
  matchAll: boolean;
}

export function filterForumPosts(
  posts: readonly ForumPost[],
  { words, tags, matchAll }: ForumFilter,
): ForumPost[] {
  const isFound = textFinder(words);
  return posts.filter(({ root }) => {
    const carried = root.rich?.tags ?? [];
    const isTagged = (id: string) => carried.includes(id);
    const fits = tags.length === 0 || (matchAll ? tags.every(isTagged) : tags.some(isTagged));
    return fits && isFound(forumPostTitle(root), root.text);
  });
}

export function topReaction({ reactions }: Pick<LocalMessage, "reactions">): [string, number] | null {
  const counts = Object.entries(reactions).map(([emoji, userIds]): [string, number] => [
    emoji,
    new Set(userIds).size,
  ]);
  const [top] = counts
    .filter(([, count]) => count > 0)
    .sort(([one, few], [other, many]) => many - few || (one < other ? -1 : 1));
  return top ?? null;
}

export function splitGuidelines(guidelines: string): { short: string; isCut: boolean } {
  const lines = guidelines.trim().split("\n");
  return { short: lines.slice(0, GUIDELINE_LINES).join("\n"), isCut: lines.length > GUIDELINE_LINES };
}
