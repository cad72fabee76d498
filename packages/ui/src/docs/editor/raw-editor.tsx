import { mayTakeFocus } from '../../kit'
import { DOC_COPY } from '../texts'
import { type DocReader, plainReader } from '../use-doc-edit'

interface Props {
  source: string
  /** Called after each change, with a reader of the text to store. */
  onReady(reader: DocReader): void
}

/** The tab may have opened by itself while the person was typing elsewhere. */
const takeFocus = (box: HTMLTextAreaElement | null) => {
  if (mayTakeFocus()) box?.focus()
}

/** The Markdown as plain text. */
export const RawEditor = ({ source, onReady }: Props) => {
  // A text box changes all line ends to "\n".
  const withStoredLineEnds = (text: string) =>
    source.includes('\r\n') ? text.replaceAll('\n', '\r\n') : text
  return (
    <textarea
      ref={takeFocus}
      aria-label={DOC_COPY.docEditBox}
      defaultValue={source}
      spellCheck={false}
      onChange={({ target }) => onReady(plainReader(withStoredLineEnds(target.value)))}
      className="min-h-0 flex-1 resize-none border-t border-accent-text p-5 font-mono text-sm leading-relaxed outline-none"
    />
  )
}
