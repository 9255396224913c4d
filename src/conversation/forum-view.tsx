/** A forum channel: its posts as cards, each of which opens the thread of its replies. */
import { Plus } from "lucide-react";
import { useCallback, useEffect, useMemo, useState } from "react";
import type { Conversation, ForumTag } from "../../contract/conversations/conversation-records";
import { cutText } from "../../contract/text/cutting";
import { hasCollections, messageCollection, type ThreadCount } from "../application/engine/messages/history";
import { loadOlder } from "../application/engine/messages/windows";
import { setReadingLatest } from "../application/engine/reading/reading";
import { senderNameOf } from "../application/messages/sender-name";
import { navigateTo, type RouteSection } from "../application/navigation/routes";
import { useAppState, useEngine } from "../application/state/engine-context";
import { EmptyState } from "../application/ui/empty-state";
import { SearchField } from "../application/ui/forms/search-field";
import { LongList } from "../application/ui/lists/long-list";
import { MascotArt } from "../application/ui/pictures/mascot-art";
import { SkeletonRows } from "../application/ui/skeleton";
import { useCommunityMemberDisplay } from "../community/members/member-display";
import { ReactionEmoji } from "../expressions/emoji/reaction-emoji";
import { formatTimeAgo } from "../i18n/dates";
import { pluralize } from "../i18n/pluralize";
import { UserAvatar } from "../people/look/user-avatar";
import {
  type ForumPost,
  type ForumSort,
  filterForumPosts,
  forumPostBody,
  forumPostTitle,
  rankForumPosts,
  splitGuidelines,
  topReaction,
} from "./forum-posts";
import { isInSight } from "./in-sight";
import { NewForumPostDialog } from "./new-forum-post-dialog";
import { useMessageRights } from "./panels/message-rights";
import { TagChips } from "./tag-chips";
import { useMinutes } from "./use-minutes";
import "./forum-view.css";

const MOST_MESSAGES = 2000;
const ASK_AGAIN_AFTER = 400;
const LONGEST_EXCERPT = 280;

interface ForumViewProps {
  conversation: Conversation;
  section: RouteSection;
}

export function ForumView({ conversation, section }: ForumViewProps) {
  const { id, orgId, forumTags, guidelines } = conversation;
  const [words, setWords] = useState("");
  const [tags, setTags] = useState<readonly string[]>([]);
  const [matchAll, setMatchAll] = useState(false);
  const [sort, setSort] = useState<ForumSort>("latest");
  const [isWriting, setWriting] = useState(false);
  const { postNow } = useMessageRights(conversation);
  const posts = useForumPosts(id, sort);
  const open = useCallback(
    (postId: string, goTo = navigateTo) =>
      goTo({ section, conversationId: id, panel: "thread", threadRoot: postId }),
    [section, id],
  );
  const isFiltered = words.trim() !== "" || tags.length > 0;
  const shown = posts && filterForumPosts(posts, { words, tags, matchAll });
  return (
    <div className="forum-view">
      <div className="forum-view-column">
        {guidelines?.trim() && <Guidelines text={guidelines} />}
        <div className="forum-view-tools">
          <SearchField label="Search posts" value={words} onValue={setWords} />
          <select
            className="select"
            aria-label="Sort posts"
            value={sort}
            onChange={(event) => setSort(event.target.value === "newest" ? "newest" : "latest")}
          >
            <option value="latest">Latest activity</option>
            <option value="newest">Newest</option>
          </select>
          {postNow && (
            <button type="button" className="button" onClick={() => setWriting(true)}>
              <Plus size={16} aria-hidden />
              New post
            </button>
          )}
        </div>
        {forumTags.length > 0 && (
          <fieldset className="forum-view-tags" aria-label="Filter by tag">
            <TagChips tags={forumTags} chosen={tags} onChange={setTags} />
            {tags.length > 1 && (
              <button
                type="button"
                className="chip"
                aria-pressed={matchAll}
                aria-label={`Showing posts with ${matchAll ? "all" : "any"} of these tags`}
                onClick={() => setMatchAll(!matchAll)}
              >
                {matchAll ? "All of these tags" : "Any of these tags"}
              </button>
            )}
          </fieldset>
        )}
        {shown ? (
          <Posts
            posts={shown}
            orgId={orgId}
            tags={forumTags}
            nothing={nothingText(isFiltered, postNow)}
            onOpen={open}
          />
        ) : (
          <SkeletonRows of="people" />
        )}
      </div>
      {isWriting && (
        <NewForumPostDialog conversation={conversation} onClose={() => setWriting(false)} onPosted={open} />
      )}
    </div>
  );
}

/** Null until the service's newest page is in. Older pages follow by themselves. */
function useForumPosts(conversationId: string, sort: ForumSort): ForumPost[] | null {
  const engine = useEngine();
  const messages = useAppState((state) => state.messages[conversationId]);
  const { items, hasMore = false, historyReady = false, detached = false } = messages ?? {};
  const threads = useThreads(conversationId);
  const isOnline = useAppState(({ connection }) => connection === "online");
  const wantsMore = isOnline && historyReady && hasMore && (items?.length ?? 0) < MOST_MESSAGES;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each page that has come asks for the next one
  useEffect(() => {
    if (wantsMore) void loadOlder(engine, conversationId);
  }, [engine, conversationId, wantsMore, items]);
  // The newest posts stand on top, so whoever opens a forum has seen what is new.
  useEffect(() => {
    if (historyReady && !detached) setReadingLatest(engine, conversationId, true, isInSight);
  }, [engine, conversationId, historyReady, detached]);
  return useMemo(
    () => (historyReady && items ? rankForumPosts(items, threads, sort) : null),
    [historyReady, items, threads, sort],
  );
}

const NO_THREADS: ReadonlyMap<string, ThreadCount> = new Map();

/** Where replies were counted that this device hasn't loaded. Without an answer, the loaded ones count. */
function useThreads(conversationId: string): ReadonlyMap<string, ThreadCount> {
  const engine = useEngine();
  const threadRev = useAppState((state) => state.threadRevs.get(conversationId));
  const [threads, setThreads] = useState(NO_THREADS);
  // biome-ignore lint/correctness/useExhaustiveDependencies: threads may have changed with the number
  useEffect(() => {
    let isWanted = hasCollections(engine);
    const load = async () => {
      const known = new Map<string, ThreadCount>();
      let place: Awaited<ReturnType<typeof messageCollection>>["nextCursor"] = null;
      do {
        const page = await messageCollection(engine, conversationId, "threads", place);
        for (const thread of page.threads) known.set(thread.rootId, thread);
        place = page.nextCursor;
      } while (isWanted && place && known.size < MOST_MESSAGES);
      if (isWanted) setThreads(known);
    };
    const timer = setTimeout(() => {
      if (isWanted) load().catch(() => {});
    }, ASK_AGAIN_AFTER);
    return () => {
      isWanted = false;
      clearTimeout(timer);
    };
  }, [engine, conversationId, threadRev]);
  return threads;
}

function Guidelines({ text }: { text: string }) {
  const [isWhole, setWhole] = useState(false);
  const { short, isCut } = splitGuidelines(text);
  return (
    <section className="forum-view-guidelines" aria-label="Post guidelines">
      <h2>Post guidelines</h2>
      <p dir="auto">{isWhole ? text.trim() : short}</p>
      {isCut && (
        <button type="button" className="link-button" onClick={() => setWhole(!isWhole)}>
          {isWhole ? "Show less" : "Show all"}
        </button>
      )}
    </section>
  );
}

function nothingText(isFiltered: boolean, mayPost: boolean): string {
  if (isFiltered) return "No posts match.";
  return mayPost ? "No posts yet. Start one with New post." : "No posts yet.";
}

interface PostsProps {
  posts: readonly ForumPost[];
  orgId: string | null;
  tags: readonly ForumTag[];
  /** Said in place of no posts. */
  nothing: string;
  onOpen: (postId: string) => void;
}

function Posts({ posts, orgId, tags, nothing, onOpen }: PostsProps) {
  const now = useMinutes();
  const card = useCallback(
    (post: ForumPost) => (
      <PostCard post={post} orgId={orgId} tags={tags} now={now} onOpen={() => onOpen(post.root.id)} />
    ),
    [orgId, tags, now, onOpen],
  );
  if (posts.length === 0) {
    return <EmptyState picture={<MascotArt pose="hello" size={120} />} title={nothing} />;
  }
  return (
    <div className="forum-view-posts">
      <LongList label="Posts" items={posts} keyOf={idOf} nameOf={titleOf} row={card} rowHeight="112px" />
    </div>
  );
}

const idOf = ({ root }: ForumPost) => root.id;
const titleOf = ({ root }: ForumPost) => forumPostTitle(root);

interface PostCardProps {
  post: ForumPost;
  orgId: string | null;
  tags: readonly ForumTag[];
  now: number;
  onOpen: () => void;
}

function PostCard({ post, orgId, tags, now, onOpen }: PostCardProps) {
  const { root, replies, lastActivity } = post;
  const { senderUserId, outgoing, rich } = root;
  const author = useAppState(({ users }) => users[senderUserId]);
  const { nicknames } = useCommunityMemberDisplay(orgId);
  const known = useAppState(({ users }) => senderNameOf(root, users, nicknames)) || "Someone";
  const [emoji, count] = topReaction(root) ?? [];
  const excerpt = cutText(forumPostBody(root), LONGEST_EXCERPT);
  return (
    <button type="button" className="forum-view-post" onClick={onOpen}>
      <span className="forum-view-post-head">
        <strong dir="auto">{forumPostTitle(root) || "Untitled post"}</strong>
        {tags
          .filter(({ id }) => rich?.tags?.includes(id))
          .map((tag) => (
            <span key={tag.id} className="tag" dir="auto">
              {tag.name}
            </span>
          ))}
      </span>
      {excerpt && (
        <span className="forum-view-post-text" dir="auto">
          {excerpt}
        </span>
      )}
      <span className="forum-view-post-foot">
        <UserAvatar
          userId={senderUserId}
          name={known}
          colorIndex={author?.avatarColor ?? 0}
          photoRev={author?.photoRev}
          size={18}
        />
        <span dir="auto">{outgoing ? "You" : known}</span>
        <span>·</span>
        <span>{pluralize(replies, "reply", "replies")}</span>
        <span>·</span>
        <span>{formatTimeAgo(lastActivity, now)}</span>
        {emoji && (
          <span className="chip" role="img" aria-label={`${count} reacted ${emoji}`}>
            <ReactionEmoji emoji={emoji} orgId={orgId} /> {count}
          </span>
        )}
      </span>
    </button>
  );
}
