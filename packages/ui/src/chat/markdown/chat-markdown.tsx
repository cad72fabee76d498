import './chat-markdown.css'
import {
  createContext,
  memo,
  type ReactNode,
  useContext,
  useEffect,
  useId,
  useMemo,
  useRef,
  useState,
} from 'react'
import Markdown, { type Components, type Options } from 'react-markdown'
import { ScrollArea, tickClass } from '../../kit'
import { ChatMediaContext } from '../media/chat-media-loader'
import { keepLocalMedia, keepResultLinks, safeUrl } from './addresses'
import { FencedCode } from './fenced-code'
import { lineBreaks } from './line-breaks'
import type { LongTable } from './long-table'
import { MarkdownImage } from './markdown-image'
import { MarkdownLink } from './markdown-link'
import { notesAlone, referencesTo, takeNotes, withNoteStubs } from './notes'
import { ownNumbers } from './own-numbers'
import { piecesOf } from './pieces'
import { ImageFileContext } from './result-picture'
import { useReveal } from './reveal'
import { roomText, type Untrusted, UntrustedContext } from './room-text'
import { RunCodeContext } from './run-button'
import { MARKDOWN_SYNTAX } from './syntax'
import { MARKDOWN_COPY } from './texts'

type Props = {
  text: string
  /** Lets the lines come in one after another when the text is first drawn. */
  reveal?: boolean
  /** The text is read from its start, as a document is, and so a long one is drawn from there. */
  fromStart?: boolean
}

/** The Markdown that agents write, or with `untrusted` that of other people. HTML in it stays text. */
export const ChatMarkdown = ({ untrusted, ...body }: Props & { untrusted?: Untrusted }) =>
  untrusted ? (
    <UntrustedContext value={untrusted}>
      <RunCodeContext value={null}>
        <ChatMediaContext value={null}>
          <ChatMarkdownBody {...body} />
        </ChatMediaContext>
      </RunCodeContext>
    </UntrustedContext>
  ) : (
    <DocumentContext value={body.fromStart === true}>
      <ChatMarkdownBody {...body} />
    </DocumentContext>
  )

const ChatMarkdownBody = ({ text, reveal = false, fromStart = false }: Props) => {
  const body = useRef<HTMLDivElement>(null)
  useReveal(body, reveal)
  const { pieces, notes } = useMemo(() => partsOf(text), [text])
  const footnotes = useFootnotes()
  const waits = useDrawing(pieces.length, fromStart)

  return (
    <div ref={body} className="chat-markdown">
      <NotesContext value={notes ? footnotes : null}>
        {pieces.map((piece, place) => {
          if (waits(place)) return null
          // The pieces are cut from the end, so those behind a change of a document stay the same.
          const key = String(fromStart ? pieces.length - place : place)
          return typeof piece === 'string' ? (
            <Piece key={key} text={piece} />
          ) : (
            <TableInParts key={key} {...piece} fromStart={fromStart} />
          )
        })}
      </NotesContext>
      {notes && !waits(pieces.length - 1) && <Notes text={notes} footnotes={footnotes} />}
    </div>
  )
}

/** Notes reach across the whole text, so only one that can do without them is drawn in pieces. */
const partsOf = (text: string): { pieces: (string | LongTable)[]; notes?: string } => {
  const pieces = piecesOf(text)
  const parts = pieces.length === 1 ? takeNotes(text) : null
  const cut = parts ? piecesOf(parts.body) : []
  return cut.length > 1 ? { pieces: cut, notes: parts?.notes } : { pieces }
}

/** A long text is drawn piece by piece, so that the page never stands still; from the end where the view is. */
const useDrawing = (pieces: number, fromStart: boolean) => {
  const [left, setLeft] = useState(pieces - 1)
  useEffect(() => {
    if (left === 0) return
    const timer = setTimeout(() => setLeft(left - 1))
    return () => clearTimeout(timer)
  }, [left])
  return (place: number): boolean => (fromStart ? pieces - 1 - place : place) < left
}

const TableInParts = ({ head, parts, fromStart }: LongTable & { fromStart: boolean }) => {
  const waits = useDrawing(parts.length, fromStart)
  return (
    <Table>
      <Piece text={head} elements={TABLE_HEAD} />
      {parts.map((rows, place) =>
        waits(place) ? null : <Piece key={String(place)} text={head + rows} elements={TABLE_ROWS} />,
      )}
    </Table>
  )
}

const Table = ({ children }: { children?: ReactNode }) => (
  <ScrollArea label={MARKDOWN_COPY.table}>
    <table>{children}</table>
  </ScrollArea>
)

/** The text is a document, not what somebody says. */
const DocumentContext = createContext(false)

/** How references lead to notes that are drawn apart from them. */
const NotesContext = createContext<Footnotes | null>(null)

const Piece = memo(({ text, elements = ELEMENTS }: { text: string; elements?: Components }) => {
  const footnotes = useFootnotes()
  const apart = useContext(NotesContext)
  return (
    <Markdown
      remarkPlugins={useSyntax()}
      remarkRehypeOptions={apart ? referencesTo(apart.clobberPrefix) : footnotes}
      urlTransform={useAddressRule(text)}
      components={elements}
    >
      {apart ? withNoteStubs(text) : text}
    </Markdown>
  )
})

const Notes = memo(({ text, footnotes }: { text: string; footnotes: Footnotes }) => (
  <Markdown
    remarkPlugins={useSyntax()}
    remarkRehypeOptions={footnotes}
    rehypePlugins={[notesAlone]}
    urlTransform={useAddressRule(text)}
    components={ELEMENTS}
  >
    {text}
  </Markdown>
))

const ELEMENTS: Components = {
  a: ({ node, ...link }) => <MarkdownLink {...link} />,
  img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} />,
  // The box of a task list's item.
  input: ({ checked }) => (
    <input
      type="checkbox"
      disabled
      checked={checked}
      aria-label={MARKDOWN_COPY.done}
      className={tickClass()}
    />
  ),
  pre: ({ node }) => <FencedCode pre={node} />,
  table: Table,
}
const TABLE_HEAD: Components = { ...ELEMENTS, table: ({ children }) => children }
const TABLE_ROWS: Components = { ...TABLE_HEAD, thead: () => null }

const useAddressRule = (text: string): Options['urlTransform'] => {
  const results = useContext(ImageFileContext)
  const media = useContext(ChatMediaContext)
  if (results) return keepResultLinks
  return media ? keepLocalMedia(text) : safeUrl
}

const DOCUMENT_SYNTAX = [...MARKDOWN_SYNTAX, ownNumbers, lineBreaks] satisfies Options['remarkPlugins']
const CHAT_SYNTAX = [
  ...MARKDOWN_SYNTAX,
  ownNumbers,
  [lineBreaks, { everyLine: true }],
] satisfies Options['remarkPlugins']

const useSyntax = (): Options['remarkPlugins'] => {
  const untrusted = useContext(UntrustedContext)
  const isDocument = useContext(DocumentContext)
  if (isDocument) return DOCUMENT_SYNTAX
  return untrusted ? [...CHAT_SYNTAX, [roomText, untrusted.cutLinks]] : CHAT_SYNTAX
}

type Footnotes = NonNullable<Options['remarkRehypeOptions']> & { clobberPrefix: string }

/** Footnotes of each text lead to their own notes, not to those of an earlier message. */
const useFootnotes = (): Footnotes => {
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
