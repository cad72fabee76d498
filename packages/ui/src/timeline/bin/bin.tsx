/*
 * Shows a foldable list of a timeline's media, with each one's place, source status and use,
 * followed by tiles of generated results that could be added. Which media count as used comes from
 * the clips in the tracks, through `usedMedia`. `lostMedia` builds on the same set to report,
 * outside the component, which used media have no usable source. Both it and the list name a
 * medium through `placeOf`, so the two agree.
 */
import type {
  ResultEntry,
  Timeline,
  TimelineMedia,
  TimelineSource,
  TimelineSources,
} from '@pelmoria/contract'
import { useId, useState } from 'react'
import { FoldMark, tooltip, Unfold } from '../../kit'
import { TL } from '../texts'

interface Props {
  timeline: Timeline
  sources: TimelineSources
  /**
   * Each result's `file` serves as the React key of its tile, so no file may occur twice.
   */
  unused: readonly ResultEntry[]
}

/** Lists the media in the timeline's file, used or not, and generated ones that could be added. */
export const Bin = ({ timeline: { media, tracks }, sources, unused }: Props) => {
  const [open, setOpen] = useState(false)
  const heading = useId()
  const entries = Object.entries(media)
  // Counts both lists, so that the folded header covers everything inside: 2 media and 3 unused
  // results pass 5.
  const label = TL.bin(entries.length + unused.length)
  const used = usedMedia(tracks)
  return (
    <section aria-label={label} className="border-t">
      <button
        type="button"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        className="flex h-10 w-full items-center gap-1 text-sm font-medium"
      >
        <FoldMark open={open} />
        {label}
      </button>
      <Unfold open={open}>
        <div className="flex flex-col gap-3 pb-3">
          <ul aria-label={TL.binMedia} className="flex flex-col gap-1 text-xs">
            {entries.map(([name, entry]) => (
              <li key={name} className="flex flex-wrap gap-x-3 wrap-anywhere">
                <b className="font-semibold">{name}</b>
                <span className="text-muted-foreground">{placeOf(entry)}</span>
                {Object.hasOwn(sources, name) && <SourceStatus source={sources[name]} />}
                <span className="ml-auto text-muted-foreground">{used.has(name) ? TL.used : TL.unused}</span>
              </li>
            ))}
          </ul>
          {unused.length > 0 && (
            <section aria-labelledby={heading} className="flex flex-col gap-2">
              <h3 id={heading} className="text-xs font-semibold">
                {TL.binUnused}
              </h3>
              <ul className="grid grid-cols-[repeat(auto-fill,minmax(88px,1fr))] gap-2">
                {unused.map((result) => (
                  <Tile key={result.file} result={result} />
                ))}
              </ul>
            </section>
          )}
        </div>
      </Unfold>
    </section>
  )
}

/**
 * Text tracks are skipped because their clips refer to no media. The set keeps each name once,
 * however many clips use it.
 */
const usedMedia = (tracks: Timeline['tracks']) =>
  new Set(tracks.flatMap((track) => (track.kind === 'text' ? [] : track.clips.map((clip) => clip.media))))

/** The media of clips that this PC cannot use, grouped by the reason. An export leaves gaps for them. */
export const lostMedia = (
  { media, tracks }: Timeline,
  sources: TimelineSources,
): ReadonlyMap<string, readonly string[]> => {
  const lost = new Map<string, string[]>()
  // Walks the used names only, so a medium that no clip needs is not reported even if its source
  // is missing.
  for (const name of usedMedia(tracks)) {
    // Names come from the timeline's file, so one like `constructor` must not find a property
    // inherited from `Object`.
    const entry = Object.hasOwn(media, name) ? media[name] : undefined
    const source = Object.hasOwn(sources, name) ? sources[name] : undefined
    // Three cases are not reported: a clip naming a medium that the table lacks, a medium whose
    // source has not been given, and one whose source has a `kind`, which marks it as usable. An
    // absent source therefore means unknown, not lost.
    if (!entry || !source || source.kind) continue
    const { why = '' } = source
    // Appends to the list for this reason. If `a.mp4` and `b.mp4` both fail with the reason
    // `gone`, the map ends with one entry, `gone` with both places; sources without a reason share
    // one entry too.
    lost.set(why, [...(lost.get(why) ?? []), placeOf(entry)])
  }
  return lost
}

/**
 * A medium is either a node's result in a graph or a plain file, and the `graph` field tells them
 * apart: graph `g` with node `intro` gives `g / intro`.
 */
const placeOf = (entry: TimelineMedia): string =>
  'graph' in entry ? `${entry.graph} / ${entry.node}` : entry.file

/**
 * A source without a `kind` is shown as missing. The length is left out when it is absent or zero.
 * The list renders this only for names found in `sources`, so a medium of unknown status shows no
 * warning.
 */
const SourceStatus = ({ source }: { source?: TimelineSource }) =>
  source?.kind ? (
    <span>
      {TL.kind[source.kind]}
      {source.seconds ? ` · ${TL.seconds(source.seconds)}` : ''}
    </span>
  ) : (
    <span className="text-warning">{TL.missing}</span>
  )

/** The tooltip shows the text with which the timeline's file can refer to the result. */
const Tile = ({ result: { graph, nodeId, preview } }: { result: ResultEntry }) => (
  <li
    {...tooltip(`{ "graph": ${JSON.stringify(graph)}, "node": ${JSON.stringify(nodeId)} }`)}
    className="relative aspect-video overflow-hidden rounded-lg border bg-muted"
  >
    {preview && <img src={`data:image/jpeg;base64,${preview}`} alt="" className="size-full object-cover" />}
    <span
      data-on-picture={preview ? true : undefined}
      className="absolute inset-x-0 bottom-0 truncate px-1.5 text-xs data-on-picture:bg-black/60 data-on-picture:text-white"
    >
      {`${graph} / ${nodeId}`}
    </span>
  </li>
)
