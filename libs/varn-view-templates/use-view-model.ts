import { useEffect } from 'react';
import type { ViewModelBase } from './define-view-model';

/** For a view that is no tab. Its view model, and the history of that, ends when the view goes, whoever took it away. */
export function useViewModel(model: ViewModelBase): void {
  useEffect(() => {
    model.onDidFirstShow();
    return () => model.dispose();
  }, [model]);
}
