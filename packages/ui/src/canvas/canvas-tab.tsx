import { classes, EmptyState } from '../kit'
import { draftKeyOf } from '../unsaved'
import { BOARD_COPY } from '../whiteboard'
import { WORK_COPY } from '../work-files/texts'
import { BoardPanels } from './boards/board-panels'
import { BoardTools, NewBoardButton, SelectionBar } from './boards/board-tools'
import { CanvasView } from './canvas-view'
import { NoteForm } from './note-form'
import { CANVAS_COPY } from './texts'
import { Toolbar } from './toolbar'
import { type CanvasProps, useCanvas } from './use-canvas'

/** A conversation's design frames, design system and whiteboards on one surface. */
export const CanvasTab = (props: CanvasProps) => (
  <CanvasScreen key={`${draftKeyOf(props.client, props.sessionKey)}:${props.board}`} {...props} />
)

const CanvasScreen = (props: CanvasProps) => {
  const { board, notes, onAsk, onSlides } = props
  const canvas = useCanvas(props)
  const { scene, omittedCount, whiteboards, boards, noteForm, toast } = canvas
  if (!scene) return null
  if (board === 'whiteboard' && !whiteboards.available) return <EmptyState>{WORK_COPY.oldPc}</EmptyState>

  const boardProps = { whiteboards, boards }
  return (
    // The tab scrolls, since there may be too little height for everything below the canvas.
    <div className="flex min-h-0 flex-1 flex-col overflow-x-hidden overflow-y-auto">
      {scene.everything.length === 0 ? (
        <EmptyState action={whiteboards.available && <NewBoardButton {...boardProps} />}>
          {board === 'whiteboard'
            ? BOARD_COPY.empty
            : omittedCount > 0
              ? CANVAS_COPY.left(omittedCount)
              : withCode(CANVAS_COPY.empty)}
        </EmptyState>
      ) : (
        <>
          <Toolbar canvas={canvas} scene={scene} notes={notes}>
            {whiteboards.available && (
              <BoardTools {...boardProps} onAsk={onAsk} slides={onSlides !== undefined} />
            )}
          </Toolbar>
          <CanvasView canvas={canvas}>
            <SelectionBar {...boardProps} onAsk={onAsk} />
          </CanvasView>
          <BoardPanels {...boardProps} />
          {noteForm && <NoteForm {...noteForm} />}
        </>
      )}
      <p
        role="status"
        data-rail-foot
        className={classes('shrink-0 px-4 text-xs wrap-anywhere', toast && 'border-t py-2')}
      >
        {toast}
      </p>
    </div>
  )
}

/** Renders the text between the two backticks as code. */
const withCode = (text: string) => {
  const [before, code, after] = text.split('`')
  return (
    <>
      {before}
      <code className="rounded-lg bg-muted px-1.5 py-0.5 font-sans whitespace-nowrap text-foreground">
        {code}
      </code>
      {after}
    </>
  )
}
