import { Component, createContext, type ReactNode, use } from 'react';
import { reportError } from '../../base/report-error.ts';
import type { StackRoute } from './stack-route.ts';

interface BoundaryProps {
  /** Drawn in place of what could not be drawn; `retry` draws that anew. */
  readonly fallback: (retry: () => void) => ReactNode;
  readonly children: ReactNode;
}

/** Error boundary: keeps a view that fails to draw from taking the rest of the screen along. */
export class FailureBoundary extends Component<BoundaryProps, { readonly failed: boolean }> {
  override readonly state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown) {
    reportError(error);
  }

  private readonly _retry = () => this.setState({ failed: false });

  override render() {
    return this.state.failed ? this.props.fallback(this._retry) : this.props.children;
  }
}

export type RouteFailure = (route: StackRoute, retry: () => void) => ReactNode;

/** What every route inside shows when it can't be drawn. Without it a failure goes on upwards. */
export const RouteFailureContext = createContext<RouteFailure | undefined>(undefined);

export function RouteFailureBoundary({ route, children }: { route: StackRoute; children: ReactNode }) {
  const draw = use(RouteFailureContext);
  if (!draw) return children;
  return <FailureBoundary fallback={(retry) => draw(route, retry)}>{children}</FailureBoundary>;
}
