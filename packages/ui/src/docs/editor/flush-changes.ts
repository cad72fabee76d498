import type { EditorView } from '@milkdown/prose/view'

/** ProseMirror notices a moved caret or selection a moment later. This makes it read the selection now. */
export const flushChanges = (view: EditorView): void =>
  (view as unknown as { domObserver: { flush(): void } }).domObserver.flush()
