import './chat-markdown.css'
import { Component, createContext, memo, type ReactNode, useContext, useId, useMemo, useRef } from 'react'
import Markdown, { type Components, type Options } from 'react-markdown'
import { ScrollArea, tickClass } from '../../kit'
import { ChatMediaContext } from '../media/chat-media-loader'
import { keepLocalMedia, keepResultLinks, safeUrl } from './addresses'
import { DefinitionsContext, withDefinitions } from './definitions'
import { codeOf, FencedCode } from './fenced-code'
import { lineBreaks } from './line-breaks'
import { type LongList, unwrapItems } from './long-list'
import type { LongTable } from './long-table'
import { MarkdownImage } from './markdown-image'
import { MarkdownLink } from './markdown-link'
import { referencesTo, removeReferenceLine, splitFootnotes, withNoteStubs } from './notes'
import { ownNumbers } from './own-numbers'
import { type Pieces, piecesOf } from './pieces'
import { withoutPiledMarks } from './piled-marks'
import { ImageFileContext } from './result-picture'
import { useReveal } from './reveal'
import { roomText, type Untrusted, UntrustedContext } from './room-text'
import { RunCodeContext } from './run-button'
import { MARKDOWN_SYNTAX } from './syntax'
import { MARKDOWN_COPY } from './texts'
import { useDrawing } from './use-drawing'
import { WrittenPiece, WrittenText } from './written-text'

type Props = {
  text: string
  /** Animates the lines in, one after another, when the text is first rendered. */
  reveal?: boolean
  /** Renders a long text from its start, as for a document, instead of from its end. */
  fromStart?: boolean
}

/**
 * Renders the Markdown that agents write, or with `untrusted` that of other people. HTML in it, except "<br>", is shown
 * as text.
 */
export const ChatMarkdown = (props: Props & { untrusted?: Untrusted }) => (
  <WrittenOnFailure text={props.text}>
    <MarkdownContexts {...props} />
  </WrittenOnFailure>
)

/** If the parser throws, shows the text as written. The screen around it keeps working. */
class WrittenOnFailure extends Component<{ text: string; children: ReactNode }> {
  override state = { failed: false }

  static getDerivedStateFromError = () => ({ failed: true })

  override render() {
    return this.state.failed ? <WrittenText text={this.props.text} /> : this.props.children
  }
}

const MarkdownContexts = ({ untrusted, ...body }: Props & { untrusted?: Untrusted }) =>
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
  const { pieces, notes, definitions, dense } = useMemo(() => partsOf(withoutPiledMarks(text)), [text])
  const footnotes = useFootnotes()
  const waits = useDrawing(pieces.length, fromStart, dense)

  return (
    <div ref={body} className="chat-markdown">
      <DefinitionsContext value={pieces.length > 1 ? definitions : null}>
        <NotesContext value={notes ? footnotes : null}>
          {pieces.map((piece, place) => {
            if (waits(place)) return null
            // A text is cut into pieces from its end, so the pieces after a change stay the same. In a document, keys
            // that count from the end let React keep them.
            const key = String(fromStart ? pieces.length - place : place)
            if (typeof piece === 'string') return <MarkdownPiece key={key} text={piece} />
            if ('written' in piece) return <WrittenPiece key={key} {...piece} />
            if ('code' in piece) return <FencedCode key={key} {...piece} />
            if ('head' in piece) return <TableInParts key={key} {...piece} fromStart={fromStart} />
            return <ListInParts key={key} {...piece} fromStart={fromStart} />
          })}
        </NotesContext>
      </DefinitionsContext>
      {notes && !waits(pieces.length - 1) && <Notes text={notes} footnotes={footnotes} />}
    </div>
  )
}

/** Separates the footnotes from a long text, if that is possible, so that the rest can be cut into pieces. */
const partsOf = (text: string): Pieces & { notes?: string } => {
  const parts = splitFootnotes(text)
  const cut = parts && piecesOf(parts.body)
  return cut && cut.pieces.length > 1 ? { ...cut, notes: parts.notes } : piecesOf(text)
}

const TableInParts = ({ head, rows, fromStart }: LongTable & { fromStart: boolean }) => {
  const waits = useDrawing(rows.length, fromStart)
  return (
    <Table>
      <MarkdownPiece text={head} elements={TABLE_HEAD} />
      {rows.map((run, place) =>
        waits(place) ? null : <MarkdownPiece key={String(place)} text={head + run} elements={TABLE_ROWS} />,
      )}
    </Table>
  )
}

const ListInParts = ({ ordered, runs, fromStart }: LongList & { fromStart: boolean }) => {
  const waits = useDrawing(runs.length, fromStart)
  const List = ordered ? 'ol' : 'ul'
  return (
    <List>
      {runs.map(({ items, from }, place) =>
        waits(place) ? null : (
          <MarkdownPiece key={String(from)} text={items} itemsFrom={ordered ? from : 0} />
        ),
      )}
    </List>
  )
}

const Table = ({ children }: { children?: ReactNode }) => (
  <ScrollArea label={MARKDOWN_COPY.table}>
    <table>{children}</table>
  </ScrollArea>
)

/** Whether the text is a document, and not a message. */
const DocumentContext = createContext(false)

/** How references link to the footnotes; null unless the footnotes are rendered separately. */
const NotesContext = createContext<Footnotes | null>(null)

interface PieceProps {
  text: string
  elements?: Components
  /** The number of the first item, if the text is a part of a list; 0 for a list without numbers. */
  itemsFrom?: number
}

const MarkdownPiece = memo(({ text, elements = ELEMENTS, itemsFrom }: PieceProps) => {
  const footnotes = useFootnotes()
  const separateNotes = useContext(NotesContext)
  const definitions = useContext(DefinitionsContext)
  const piece = definitions ? withDefinitions(text, definitions) : text
  return (
    <Markdown
      remarkPlugins={useSyntax()}
      rehypePlugins={itemsFrom === undefined ? undefined : [[unwrapItems, itemsFrom]]}
      remarkRehypeOptions={separateNotes ? referencesTo(separateNotes.clobberPrefix) : footnotes}
      urlTransform={useUrlTransform(text)}
      components={elements}
    >
      {separateNotes ? withNoteStubs(piece) : piece}
    </Markdown>
  )
})

const Notes = memo(({ text, footnotes }: { text: string; footnotes: Footnotes }) => (
  <Markdown
    remarkPlugins={useSyntax()}
    remarkRehypeOptions={footnotes}
    rehypePlugins={[removeReferenceLine]}
    urlTransform={useUrlTransform(text)}
    components={ELEMENTS}
  >
    {text}
  </Markdown>
))

const ELEMENTS: Components = {
  a: ({ node, ...link }) => <MarkdownLink {...link} />,
  img: ({ src, alt }) => <MarkdownImage src={src} alt={alt} />,
  // The checkbox of a task list item.
  input: ({ checked }) => (
    <input
      type="checkbox"
      disabled
      checked={checked}
      aria-label={MARKDOWN_COPY.done}
      className={tickClass()}
    />
  ),
  pre: ({ node }) => <FencedCode {...codeOf(node)} />,
  table: Table,
}
const TABLE_HEAD: Components = { ...ELEMENTS, table: ({ children }) => children }
const TABLE_ROWS: Components = { ...TABLE_HEAD, thead: () => null }

const useUrlTransform = (text: string): Options['urlTransform'] => {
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

/** Markdown options for footnotes. The prefix keeps the references of one text from linking to the notes of another. */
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
