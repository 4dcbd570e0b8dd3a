import { Component, type ReactNode } from 'react';

interface ErrorBoundaryProps {
  children?: ReactNode;
  errorComponent: (error: Error) => ReactNode;
  logFunc?: (text: string) => void;
}

/** Shows what `errorComponent` makes of an error in place of children that fail to draw, for as long as it exists. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { error?: Error }> {
  override state: { error?: Error } = {};

  static getDerivedStateFromError(thrown: unknown): { error: Error } {
    return { error: thrown instanceof Error ? thrown : new Error(String(thrown)) };
  }

  override componentDidCatch(thrown: unknown): void {
    const { error } = ErrorBoundary.getDerivedStateFromError(thrown);
    this.props.logFunc?.(error.stack || error.message);
  }

  override render(): ReactNode {
    return this.state.error ? this.props.errorComponent(this.state.error) : this.props.children;
  }
}
