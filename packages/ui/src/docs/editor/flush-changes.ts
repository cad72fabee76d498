import type { EditorView } from '@milkdown/prose/view'

/** The editor hears of a caret or selection that has just moved a moment later. This has it hear at once. */
export const flushChanges = (view: EditorView): void =>
  (view as unknown as { domObserver: { flush(): void } }).domObserver.flush()
