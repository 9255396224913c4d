/**
 * Parts of a screen that are loaded when they are first shown. While one loads, the shape of what comes stands in its
 * place, and when it can't be loaded or drawn, an error with a way to try again; everything around it goes on.
 */
import { Component, type ComponentType, type ReactNode, useEffect, useState } from "react";
import { FailedState } from "./empty-state";

export interface LazyPieceOptions<Props> {
  /** The shape of what comes; without it the place stays empty. */
  loading?: ReactNode | ((props: Props) => ReactNode);
  /** Takes the place of the usual error, for a piece that needs a frame around it or a way out. */
  failed?: (retry: () => void, props: Props) => ReactNode;
}

interface PieceSource<Props> extends LazyPieceOptions<Props> {
  load: () => Promise<void>;
  /** Once it has been loaded it is drawn at once. */
  loaded: ComponentType<Props> | null;
}

export interface LazyPiece<Props> {
  (props: Props): ReactNode;
  /** Loads it before it is shown. A failure shows when it is due. */
  preload(): Promise<void>;
}

/** `load` imports a module with the component as its default export. Call this once, outside any component. */
export function lazyPiece<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  options: LazyPieceOptions<Props> = {},
): LazyPiece<Props> {
  const source: PieceSource<Props> = {
    ...options,
    loaded: null,
    load: async () => {
      source.loaded = (await load()).default;
    },
  };
  const preload = () => source.load().catch(() => {});
  return Object.assign((props: Props) => <LoadedPiece source={source} props={props} />, { preload });
}

/** Waits by itself: React's own `Suspense` holds back what is there for up to 300 ms after a placeholder was drawn. */
function LoadedPiece<Props extends object>({ source, props }: { source: PieceSource<Props>; props: Props }) {
  const [{ Piece, hasFailed, attempt }, setTried] = useState({
    Piece: source.loaded,
    hasFailed: false,
    attempt: 1,
  });
  useEffect(() => {
    if (Piece || hasFailed) return;
    let wanted = true;
    const show = (failed: boolean) => {
      if (wanted) setTried({ Piece: source.loaded, hasFailed: failed, attempt });
    };
    source.load().then(
      () => show(false),
      () => show(true),
    );
    return () => {
      wanted = false;
    };
  }, [source, Piece, hasFailed, attempt]);

  const retry = () => setTried({ Piece: source.loaded, hasFailed: false, attempt: attempt + 1 });
  const { loading } = source;
  const failed = () => source.failed?.(retry, props) ?? <FailedState onRetry={retry} />;
  if (hasFailed) return failed();
  return (
    <PieceBoundary key={attempt} failed={failed}>
      {Piece ? <Piece {...props} /> : typeof loading === "function" ? loading(props) : loading}
    </PieceBoundary>
  );
}

class PieceBoundary extends Component<{ failed: () => ReactNode; children: ReactNode }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    return this.state.hasFailed ? this.props.failed() : this.props.children;
  }
}
