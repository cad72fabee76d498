import { Component, type ReactNode, useState } from 'react'
import { LoadingState, lazyComponent } from '../../kit'
import { DOC_COPY } from '../texts'
import type { DocReader } from '../use-doc-edit'

const DocEditor = lazyComponent(async () => (await import('./doc-editor')).DocEditor)

interface Props {
  source: string
  caret?: number
  /** Called when the editor can be used. The reader returns the text to store. */
  onReady(reader: DocReader): void
  /** Called when the editor's code did not load, or the editor cannot show this text. */
  onFailed(): void
  /** Shown in the scrolling part, above the editor. */
  children: ReactNode
}

/** Edits the document as formatted text. The editor's code is loaded on first use. */
export const RichEditor = ({ source, caret, onReady, onFailed, children }: Props) => {
  const [ready, setReady] = useState(false)
  return (
    <div
      data-rail-end
      className="min-h-0 flex-1 overflow-y-auto border-t border-border focus-within:border-accent-text"
    >
      {children}
      {!ready && <LoadingState className="h-full">{DOC_COPY.docEditorLoading}</LoadingState>}
      <EditorBoundary onFailed={onFailed}>
        <DocEditor
          markdown={source}
          caret={caret}
          label={DOC_COPY.docEditBox}
          onReady={(reader) => {
            onReady(reader)
            setReady(true)
          }}
        />
      </EditorBoundary>
    </div>
  )
}

class EditorBoundary extends Component<{ onFailed(): void; children: ReactNode }, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override componentDidCatch() {
    this.props.onFailed()
  }

  override render() {
    return this.state.failed ? null : this.props.children
  }
}
