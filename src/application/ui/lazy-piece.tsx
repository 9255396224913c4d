/**
 * Parts of a screen that are loaded when they are first shown. While one loads, the shape of what comes stands in its
 * place, and when it can't be loaded or drawn, an error with a way to try again; everything around it goes on.
 */
import { Component, type ComponentType, lazy, type ReactNode, Suspense, useState } from "react";
import { FailedState } from "./empty-state";

interface LazyPieceOptions<Props> {
  /** The shape of what comes; without it the place stays empty. */
  loading?: ReactNode;
  /** Takes the place of the usual error, for a piece that needs a frame around it or a way out. */
  failed?: (retry: () => void, props: Props) => ReactNode;
}

interface PieceSource<Props> extends LazyPieceOptions<Props> {
  /** What to draw next time: the loaded component, or another try to load it. */
  latest: ComponentType<Props>;
}

/** `load` imports a module with the component as its default export. Call this once, outside any component. */
export function lazyPiece<Props extends object>(
  load: () => Promise<{ default: ComponentType<Props> }>,
  options: LazyPieceOptions<Props> = {},
): ComponentType<Props> {
  /** React keeps a failed load for ever, while the browser fetches the module again: so each try is a new one. */
  const begin = (): ComponentType<Props> =>
    lazy(async () => {
      try {
        return await load();
      } catch (error) {
        source.latest = begin();
        throw error;
      }
    }) as ComponentType<Props>;
  const source: PieceSource<Props> = { ...options, latest: begin() };
  return (props) => <LoadedPiece source={source} props={props} />;
}

function LoadedPiece<Props extends object>({ source, props }: { source: PieceSource<Props>; props: Props }) {
  const [{ Piece, attempt }, setTried] = useState({ Piece: source.latest, attempt: 1 });
  const retry = () => setTried({ Piece: source.latest, attempt: attempt + 1 });
  const failed = () => source.failed?.(retry, props) ?? <FailedState onRetry={retry} />;
  return (
    <PieceBoundary key={attempt} failed={failed}>
      <Suspense fallback={source.loading}>
        <Piece {...props} />
      </Suspense>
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
