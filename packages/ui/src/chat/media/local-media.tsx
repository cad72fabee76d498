import { useContext, useState } from 'react'
import { saveBlob, ZoomableImage } from '../../attachments'
import { useChange } from '../../client/use-change'
import { Button, DownloadIcon, PlayIcon, tooltip } from '../../kit'
import { UI } from '../../texts'
import { ChatMediaContext, type MediaLoader } from './chat-media-loader'
import { isVideoPath } from './media-path'
import { failureText, useMedia } from './use-media'

type Props = { path: string; alt: string }

/** A picture or video on the PC that an answer contains. */
export const LocalMedia = (props: Props) => {
  const load = useContext(ChatMediaContext)
  return load ? <Media {...props} load={load} /> : props.alt
}

const Media = ({ path, alt, load }: Props & { load: MediaLoader }) => {
  const [wanted, setWanted] = useState(!isVideoPath(path))
  const { read, shown, problem, retry } = useMedia(load, path, wanted)
  const [saveProblem, setSaveProblem] = useState<string | null>(null)
  const saving = useChange(setSaveProblem, failureText)
  const name = path.split(/[\\/]/).at(-1) || path
  const label = alt || name

  // Only inline elements, since this may be in the middle of a paragraph.
  if (problem !== undefined) {
    return (
      <span className="flex flex-wrap items-center gap-2 text-sm text-muted-foreground">
        <span {...tooltip(path)}>{`${label} · ${problem}`}</span>
        <Button size="sm" onClick={retry}>
          {UI.chatMediaRetry}
        </Button>
      </span>
    )
  }
  return (
    <span className="flex flex-col items-start gap-2">
      {shown?.isVideo && (
        // biome-ignore lint/a11y/useMediaCaption: the file has none of its own
        <video
          src={shown.src}
          controls
          autoPlay
          playsInline
          aria-label={label}
          className="max-h-120 max-w-full rounded-lg"
        />
      )}
      {shown && !shown.isVideo && <ZoomableImage src={shown.src} alt={label} />}
      {!shown && wanted && (
        <span
          role="img"
          aria-label={label}
          {...tooltip(path)}
          className="h-32 w-48 rounded-lg bg-muted motion-safe:animate-pulse"
        />
      )}
      {!wanted && (
        <Button title={path} className="max-w-full" onClick={() => setWanted(true)}>
          <PlayIcon size={14} className="shrink-0" />
          <span className="truncate">{UI.chatMediaPlay(label)}</span>
        </Button>
      )}
      <span className="flex flex-wrap items-center gap-2">
        <Button
          variant="ghost"
          size="sm"
          className="-ml-2.5"
          title={path}
          aria-label={UI.chatMediaSave(name)}
          loading={saving.busy && UI.chatMediaSaving}
          onClick={() => saving.change(async () => saveBlob(await read(), name))}
        >
          <DownloadIcon size={14} />
          {UI.chatMediaSaveShort}
        </Button>
        {saveProblem && (
          <span role="alert" className="text-sm text-danger">
            {saveProblem}
          </span>
        )}
      </span>
    </span>
  )
}
