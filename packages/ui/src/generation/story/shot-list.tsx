/*
 * Lists a film's shots in film order, each with a thumbnail, its camera line and its texts, and
 * opens an editor below one of them. `ShotList` holds only which shot is open. The texts come from
 * the graph on each render, and every edit goes up through `onEdit` as the shot's complete
 * parameters, so the caller must pass back a changed graph for the edit to appear. Thumbnails are
 * matched from the results by node id.
 */
import { type FlowGraph, type FlowNode, finite, type ResultEntry, text } from '@pelmoria/contract'
import { useId, useState } from 'react'
import { Button } from '../../kit'
import { TextBox } from '../node/fields'
import { withParam } from '../node/node-fields'
import { cameraLine, picturesOf, shotsInOrder } from './shots'
import { STORY } from './texts'

type Params = FlowNode['params']

interface Props {
  graph: FlowGraph
  /** The graph's results. */
  results: readonly ResultEntry[]
  /**
   * When false, the shots get no `onToggle` and therefore no edit button.
   */
  editable: boolean
  onEdit: (shotId: string, params: Params) => void
}

/** The shots of a film. Their texts can be edited here; only edited shots are generated again. */
export const ShotList = ({ graph, results, editable, onEdit }: Props) => {
  // The id of the one open shot, or undefined when all are closed. Opening another shot closes the
  // first, because there is room for a single id.
  const [open, setOpen] = useState<string>()
  const shots = shotsInOrder(graph)
  // A shot without a usable duration counts as 0 seconds: 3, none and 5 give 8. Without the
  // fallback, one such shot would turn the total into NaN.
  const seconds = shots.reduce((sum, { params }) => sum + (finite(params.duration) ?? 0), 0)
  return (
    <section aria-label={STORY.title} className="flex flex-col gap-3">
      <header className="flex items-baseline justify-between gap-2">
        <h3 className="text-sm font-semibold">{STORY.title}</h3>
        <span className="text-xs text-muted-foreground">{STORY.count(shots.length, seconds)}</span>
      </header>
      <ol className="flex flex-col gap-3">
        {shots.map((shot) => (
          <Shot
            key={shot.id}
            graph={graph}
            shot={shot}
            results={results}
            open={open === shot.id}
            onToggle={editable ? () => setOpen(open === shot.id ? undefined : shot.id) : undefined}
            onEdit={(params) => onEdit(shot.id, params)}
          />
        ))}
      </ol>
    </section>
  )
}

interface ShotProps extends Pick<Props, 'graph' | 'results'> {
  shot: FlowNode
  /**
   * Kept by `ShotList` and not by the shot itself, so that two editors can't be open together.
   */
  open: boolean
  /** Absent where nothing can be edited. */
  onToggle?: () => void
  onEdit: (params: Params) => void
}

/**
 * The row of one shot. The camera line and the dialogue are left out when empty, so they leave no
 * blank paragraph.
 */
const Shot = ({ graph, shot, results, open, onToggle, onEdit }: ShotProps) => {
  // Ties the button to its editor for screen readers. It is used in `aria-controls` only while
  // open, since the element with this id does not exist otherwise.
  const editor = useId()
  const { scene, shot: number, duration, action, dialogue } = shot.params
  // Drops a leading `s_` for display: `s_01` is shown as `01`, and an id without that prefix stays
  // whole. Edits still use the full id.
  const name = shot.id.replace(/^s_/, '')
  const camera = cameraLine(graph, shot)
  const spoken = text(dialogue)
  return (
    <li>
      <div className="flex gap-3">
        <Thumbnail name={name} result={pictureOf(graph, shot.id, results)} />
        <div className="min-w-0 flex-1 text-xs">
          <p className="text-muted-foreground">{STORY.head(scene, number, duration)}</p>
          {camera && <p className="text-muted-foreground">{camera}</p>}
          <p className="mt-0.5 text-sm wrap-anywhere">{text(action)}</p>
          {spoken && <p className="mt-0.5 text-sm wrap-anywhere text-muted-foreground">“{spoken}”</p>}
        </div>
        {onToggle && (
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={open}
            aria-controls={open ? editor : undefined}
            onClick={onToggle}
          >
            {open ? STORY.done : STORY.edit(name)}
          </Button>
        )}
      </div>
      {open && (
        <div id={editor} className="mt-2 flex flex-col gap-2 rounded-xl border p-3">
          <Editor name={name} shot={shot} onEdit={onEdit} />
        </div>
      )}
    </li>
  )
}

/**
 * Takes the first node from `picturesOf` that has a result with a preview, so a still picture wins
 * over a clip. With the nodes k3 and v3, v3's preview is used only when k3 has none.
 */
const pictureOf = (graph: FlowGraph, shotId: string, results: Props['results']): ResultEntry | undefined =>
  picturesOf(graph, shotId)
    .map((id) => results.find(({ nodeId, preview }) => nodeId === id && preview))
    .find(Boolean)

/**
 * The box keeps its size with or without a picture, so the texts beside it don't shift when a
 * preview arrives.
 */
const Thumbnail = ({ name, result }: { name: string; result: ResultEntry | undefined }) => (
  <div className="grid h-13.5 w-24 shrink-0 place-items-center overflow-hidden rounded-lg border bg-muted text-center text-xs text-muted-foreground">
    {result ? (
      <img
        src={`data:image/jpeg;base64,${result.preview}`}
        alt={`${name} ${result.file}`}
        className="size-full object-cover"
      />
    ) : (
      STORY.noThumb
    )}
  </div>
)

/**
 * Each pair is a parameter's key and its number of text rows, in the order on screen. The key also
 * picks the label, so a new entry needs a text of the same name in `STORY`; `as const` lets the
 * compiler check that.
 */
const FIELDS = [
  ['action', 3],
  ['dialogue', 2],
  ['camera', 2],
] as const

/**
 * Sends the whole parameter object at each change, not only the changed field, so the other
 * parameters must be carried along.
 */
const Editor = ({ name, shot, onEdit }: { name: string } & Pick<ShotProps, 'shot' | 'onEdit'>) => (
  <>
    {FIELDS.map(([key, rows]) => (
      <TextBox
        key={key}
        label={STORY[key]}
        fullName={`${name} ${STORY[key]}`}
        value={text(shot.params[key])}
        rows={rows}
        // An empty action stays in the parameters, so that the engine refuses the shot and says why.
        onChange={(value) =>
          onEdit(key === 'action' ? { ...shot.params, action: value } : withParam(key, value)(shot).params)
        }
      />
    ))}
    <p className="text-xs text-muted-foreground">{STORY.hint}</p>
  </>
)
