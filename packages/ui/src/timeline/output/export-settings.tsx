import { type EditResult, TIMELINE_QUALITIES, type Timeline } from '@pelmoria/contract'
import { Button, fieldClass, LoadingState, Segments, tooltip } from '../../kit'
import { ASPECTS, aspectOf, aspectSize, setAspect, setQuality } from '../edit/frame-shape'
import { TL } from '../texts'
import type { SubtitleImport } from './use-subtitle-import'

interface Props {
  timeline: Timeline
  subtitles: SubtitleImport
  onApply: (edit: EditResult) => void
}

/** The settings for an export: aspect ratio, quality and subtitles. */
export const ExportSettings = ({ timeline, subtitles, onApply }: Props) => {
  const chosen = aspectOf(timeline)
  const { picker, unsupported, open } = subtitles
  return (
    <fieldset aria-label={TL.exportSettings} className="flex flex-wrap items-center gap-x-4 gap-y-2 text-sm">
      <div className="flex items-center gap-2">
        <span aria-hidden="true" className="text-xs text-muted-foreground">
          {TL.aspect}
        </span>
        <Segments
          label={TL.aspect}
          options={ASPECTS.map((aspect) => {
            const size = aspectSize(timeline, aspect)
            return [aspect, aspect, size ? tooltip(`${size.width}×${size.height}`) : { disabled: true }]
          })}
          chosen={chosen}
          onChoose={(aspect) => aspect !== chosen && onApply(setAspect(timeline, aspect))}
        />
      </div>
      <label className="flex items-center gap-2">
        <span className="text-xs text-muted-foreground">{TL.quality}</span>
        <select
          value={timeline.export?.quality ?? 'standard'}
          onChange={({ target }) => {
            const quality = TIMELINE_QUALITIES.find((one) => one === target.value)
            if (quality) onApply(setQuality(timeline, quality))
          }}
          className={fieldClass('w-auto')}
        >
          {TIMELINE_QUALITIES.map((quality) => (
            <option key={quality} value={quality}>
              {TL.qualities[quality]}
            </option>
          ))}
        </select>
      </label>
      {!unsupported && (
        <Button size="sm" disabled={picker !== undefined} onClick={open}>
          {TL.srtImport}
        </Button>
      )}
      {picker && <SubtitlePicker {...subtitles} files={picker.files} />}
    </fieldset>
  )
}

const SubtitlePicker = ({ files, busy, pick, close }: SubtitleImport & { files?: string[] }) => (
  <div className="flex w-full flex-col gap-1 rounded-xl border p-2">
    {!files && <LoadingState>{TL.srtLoading}</LoadingState>}
    {files?.length === 0 && <p className="p-2 text-muted-foreground">{TL.srtNone}</p>}
    {files && files.length > 0 && (
      <ul aria-label={TL.srtPick} className="max-h-48 overflow-y-auto">
        {files.map((file) => (
          <li key={file}>
            <button
              type="button"
              disabled={busy}
              onClick={() => pick(file)}
              className="menu-item wrap-anywhere"
            >
              {file}
            </button>
          </li>
        ))}
      </ul>
    )}
    <Button size="sm" variant="ghost" onClick={close} className="self-end">
      {TL.close}
    </Button>
  </div>
)
