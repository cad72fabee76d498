/*
 * Draws result entries as a grid of square tiles and reports a click through `onOpen`, leaving it
 * to the caller to show the result. An entry is known by its `file`, which keys the list item and
 * looks up its arrival styling, so two entries with the same file would clash. Each tile shows the
 * inline preview when the entry has one, and otherwise text made from the node and the kind of
 * media.
 */
import type { ResultEntry } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { arrival, classes, PlayIcon, useArrivals } from '../../kit'
import { isAudioFile, isVideoFile } from '../media-file'
import { IMG, VID } from '../texts'

interface Props {
  results: readonly ResultEntry[]
  /** Shown beside the heading. */
  actions?: ReactNode
  onOpen: (result: ResultEntry) => void
}

/** The results of all runs of the graph. */
export const Gallery = ({ results, actions, onOpen }: Props) => {
  // Called before the empty case is chosen, so the hook runs on each render, also with no results.
  const arrivals = useArrivals(results.map(({ file }) => file))
  return (
    <section aria-label={IMG.results} className="flex flex-col gap-3">
      <header className="flex min-h-7 flex-wrap items-center gap-1">
        <h3 className="mr-auto text-sm font-semibold">{IMG.results}</h3>
        {actions}
      </header>
      {results.length === 0 ? (
        <p className="text-sm text-muted-foreground">{IMG.noResults}</p>
      ) : (
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(110px,1fr))] gap-2">
          {results.map((result) => {
            // The arrival styling goes on the list item, so it covers the whole tile.
            const { className, style } = arrival(arrivals(result.file))
            return (
              <li key={result.file} style={style} className={classes('aspect-square', className)}>
                <Tile result={result} onOpen={() => onOpen(result)} />
              </li>
            )
          })}
        </ul>
      )}
    </section>
  )
}

/**
 * The tile loads nothing itself: a picture comes from the base64 text in the entry.
 */
const Tile = ({ result: { file, nodeId, preview }, onOpen }: { result: ResultEntry; onOpen: () => void }) => {
  const plays = isVideoFile(file) || isAudioFile(file)
  // Read only when `plays` is true, so that a picture also lands on the audio text here has no
  // effect. Without a preview a sound reads as kind and node, a picture as the node alone.
  const kind = isVideoFile(file) ? VID.videoTile : VID.audioTile
  return (
    <button
      type="button"
      aria-label={plays ? VID.play(file) : IMG.open(file)}
      onClick={onOpen}
      className="group relative block size-full overflow-hidden rounded-xl border bg-muted text-xs text-muted-foreground"
    >
      {preview ? (
        <img
          src={`data:image/jpeg;base64,${preview}`}
          alt={`${nodeId} ${file}`}
          className="size-full object-cover transition-[scale] duration-base group-hover:scale-103"
        />
      ) : (
        <span className="wrap-anywhere">{plays ? `${kind} · ${nodeId}` : nodeId}</span>
      )}
      {plays && (
        <span className="absolute right-2 bottom-2 grid size-6 place-items-center rounded-full bg-black/60 text-white">
          <PlayIcon size={12} />
        </span>
      )}
    </button>
  )
}
