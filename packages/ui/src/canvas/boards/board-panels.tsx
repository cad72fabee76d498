import { Button } from '../../kit'
import { BOARD_COPY, NoteEditor, PlanView, titleOf } from '../../whiteboard'
import { wbPrefix } from './board-ids'
import type { BoardProps } from './board-tools'

/** Under the canvas: the current whiteboard's plan, and the editor of the opened note. */
export const BoardPanels = ({ whiteboards: { edit }, boards }: BoardProps) => {
  const { current, opened } = boards
  return (
    <>
      {boards.planShown && current?.board && (
        <section aria-label={BOARD_COPY.plan} className="flex max-h-2/5 min-h-20 flex-col border-t">
          <header className="flex shrink-0 items-center justify-between gap-2 pt-2 pr-3 pl-4">
            <p className="truncate text-sm font-semibold">
              {titleOf(current.file, current.parsed)} · {BOARD_COPY.plan}
            </p>
            <Button size="sm" onClick={() => boards.setPlanShown(false)}>
              {BOARD_COPY.close}
            </Button>
          </header>
          <div data-rail-foot className="min-h-0 overflow-y-auto px-4 pb-2">
            <PlanView
              board={current.board}
              onDone={(id, done) => edit(current.file.name, { op: 'edit', id, patch: { done } })}
              onOpen={(id) => boards.setOpened({ file: current.file.name, id })}
            />
          </div>
        </section>
      )}
      {opened && (
        <NoteEditor
          key={wbPrefix(opened.file) + opened.note.id}
          note={opened.note}
          board={opened.board}
          onSave={(patch) => {
            const { file, note } = opened
            // With `note`, the person's text is saved even when the agent has removed the note.
            const changesText = patch.text !== undefined
            return edit(file, { op: 'edit', id: note.id, patch, ...(changesText && { note }) })
          }}
          onClose={() => boards.setOpened(undefined)}
        />
      )}
    </>
  )
}
