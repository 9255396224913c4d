/** A card for a link to a video or music. Some videos play in its place; every other card leads to the service. */
import {
  Disc3,
  ExternalLink,
  ListMusic,
  type LucideIcon,
  MicVocal,
  Music,
  Play,
  Podcast,
  Radio,
  SquarePlay,
  X,
} from "lucide-react";
import { useRef, useState } from "react";
import type { LinkPreview } from "../../../../contract/messages/message-payload";
import { firstWords } from "../../../application/messages/message-preview";
import { usePreferences } from "../../../application/preferences/prefs";
import { SafeLink } from "../../../application/ui/links/safe-link";
import { type MediaKind, type MediaLink, youtubeEmbedUrl } from "./media-links";
import "./media-link-card.css";

const MEDIA_KIND_LABELS: Readonly<Record<MediaKind, string>> = {
  video: "Video",
  short: "Short",
  track: "Track",
  album: "Album",
  playlist: "Playlist",
  artist: "Artist",
  episode: "Podcast episode",
  show: "Podcast",
  live: "Live stream",
};

const MEDIA_KIND_ICONS: Readonly<Record<MediaKind, LucideIcon>> = {
  video: SquarePlay,
  short: SquarePlay,
  track: Music,
  album: Disc3,
  playlist: ListMusic,
  artist: MicVocal,
  episode: Podcast,
  show: Podcast,
  live: Radio,
};

interface MediaLinkCardProps {
  link: MediaLink;
  preview: LinkPreview | null;
}

export function MediaLinkCard({ link, preview }: MediaLinkCardProps) {
  const { youtubeInApp } = usePreferences();
  const [isPlaying, setPlaying] = useState(false);
  const place = useRef<HTMLDivElement>(null);
  const embed = youtubeInApp && link.videoId ? youtubeEmbedUrl(link.videoId) : null;
  const play = (playing: boolean) => {
    // The button that was pressed goes, and the keyboard's place with it.
    place.current?.focus();
    setPlaying(playing);
  };
  return (
    <div ref={place} className="media-link" tabIndex={-1}>
      {embed && isPlaying ? (
        <InAppYouTubePlayer
          embed={embed}
          url={link.url}
          title={preview?.title ?? "YouTube video"}
          onClose={() => play(false)}
        />
      ) : (
        <MediaCard link={link} preview={preview} onPlay={embed ? () => play(true) : null} />
      )}
    </div>
  );
}

function MediaCard({ link, preview, onPlay }: MediaLinkCardProps & { onPlay: (() => void) | null }) {
  const { provider, kind, url } = link;
  const title = preview?.title && firstWords(preview.title);
  const KindIcon = MEDIA_KIND_ICONS[kind];
  const WayIcon = onPlay ? Play : ExternalLink;
  const card = (
    <>
      <span className={`media-link-art media-${provider.toLowerCase().replaceAll(" ", "-")}`}>
        <KindIcon size={24} aria-hidden />
      </span>
      <span className="media-link-words">
        <small>
          {provider} · {MEDIA_KIND_LABELS[kind]}
        </small>
        {title && <strong dir="auto">{title}</strong>}
        <small>
          {onPlay
            ? "Plays here, in YouTube's privacy-enhanced player"
            : `Plays in the ${provider} app or website`}
        </small>
      </span>
      <WayIcon size={18} aria-hidden />
    </>
  );
  if (!onPlay) {
    return (
      <SafeLink href={url} className="media-link-card">
        {card}
      </SafeLink>
    );
  }
  const name = title ?? `${provider} ${MEDIA_KIND_LABELS[kind].toLowerCase()}`;
  return (
    <button type="button" className="media-link-card" aria-label={`Play ${name} here`} onClick={onPlay}>
      {card}
    </button>
  );
}

interface PlayerProps {
  embed: string;
  /** The page of the video. */
  url: string;
  title: string;
  onClose: () => void;
}

function InAppYouTubePlayer({ embed, url, title, onClose }: PlayerProps) {
  return (
    <div className="media-link-player">
      <iframe
        src={embed}
        title={title}
        allow="autoplay; encrypted-media; picture-in-picture; fullscreen"
        allowFullScreen
        referrerPolicy="strict-origin-when-cross-origin"
        sandbox="allow-scripts allow-same-origin allow-presentation allow-popups"
      />
      <div>
        <SafeLink href={url}>
          <ExternalLink size={14} aria-hidden /> Open on YouTube
        </SafeLink>
        <button type="button" className="icon-button" aria-label="Close the player" onClick={onClose}>
          <X size={18} aria-hidden />
        </button>
      </div>
    </div>
  );
}
