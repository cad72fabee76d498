import './chat-markdown.css'
import { useId, useMemo, useRef } from 'react'
import Markdown, { type Components, type Options } from 'react-markdown'
import remarkGfm from 'remark-gfm'
import { safeUrl } from './addresses'
import { CodeBlock } from './code-block'
import { MarkdownImage } from './markdown-image'
import { MarkdownLink } from './markdown-link'
import { useReveal } from './reveal'
import { MARKDOWN_COPY } from './texts'

type Props = {
  text: string
  /** Lets the lines come in one after another when the text is first drawn. */
  reveal?: boolean
}

/** The Markdown that agents write. HTML in it stays text. */
export const ChatMarkdown = ({ text, reveal = false }: Props) => {
  const body = useRef<HTMLDivElement>(null)
  useReveal(body, reveal)
  const footnotes = useFootnotes()
  return (
    <div ref={body} className="chat-markdown">
      <Markdown
        remarkPlugins={[remarkGfm]}
        remarkRehypeOptions={footnotes}
        urlTransform={safeUrl}
        components={ELEMENTS}
      >
        {text}
      </Markdown>
    </div>
  )
}

const ELEMENTS: Components = {
  a: ({ node, ...link }) => <MarkdownLink {...link} />,
  img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} />,
  pre: ({ children }) => <CodeBlock>{children}</CodeBlock>,
  table: ({ children }) => (
    <div className="table-scroll">
      <table>{children}</table>
    </div>
  ),
}

/** Footnotes of each text lead to their own notes, not to those of an earlier message. */
const useFootnotes = (): Options['remarkRehypeOptions'] => {
  const id = useId()
  return useMemo(
    () => ({
      clobberPrefix: `${id}-`,
      footnoteLabel: MARKDOWN_COPY.footnotes,
      footnoteBackLabel: (index) => MARKDOWN_COPY.footnoteBack(index + 1),
    }),
    [id],
  )
}
