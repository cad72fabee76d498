import type { DesktopShell, WorkFile } from '@pelmoria/contract'
import { type RefObject, useMemo } from 'react'
import { Button, Notice, usePageStore } from '../kit'
import { Bin, lostMedia } from './bin/bin'
import { unusedResults } from './bin/unused-results'
import { editorKeys } from './editor-keys'
import { FileHead } from './file-head'
import { ExportLine } from './output/export-line'
import { ExportSettings } from './output/export-settings'
import { RealFrame } from './output/real-frame'
import { useExport } from './output/use-export'
import { useRealFrame } from './output/use-real-frame'
import { useSubtitleImport } from './output/use-subtitle-import'
import { Program } from './program/program'
import { TL } from './texts'
import { LaneView } from './tracks/lane-view'
import { Transport } from './transport'
import { type FileViewProps, useFileView } from './use-file-view'
import { useKeptFocus } from './use-kept-focus'

interface Props extends FileViewProps {
  ref: RefObject<HTMLElement | null>
  shell?: DesktopShell
  /** All timelines, the newest first. */
  files: readonly WorkFile[]
  /** Whether the person has just chosen this file from the list. */
  picked: boolean
  /** Without it the person can watch and export, but not change the file. */
  editable: boolean
  onPick: (name: string) => void
}

/** One timeline: the monitor, the tracks and the export. */
export const FileView = ({
  ref: editor,
  shell,
  files,
  picked,
  editable: canEdit,
  onPick,
  ...host
}: Props) => {
  const { client, sessionKey, results } = host
  const { desk, playhead, media, peaks, posters } = useFileView(host)
  const { items } = usePageStore(media)
  const output = useExport(client, sessionKey, desk)
  const realFrame = useRealFrame(client, sessionKey, desk, playhead)
  const subtitles = useSubtitleImport(client, sessionKey, desk)
  useKeptFocus(editor)

  const { shown, errors, pcTooOld, sources, missingEmoji } = desk
  const unused = useMemo(() => (shown ? unusedResults(shown, results) : []), [shown, results])
  const lost = useMemo(() => shown && lostMedia(shown, sources), [shown, sources])
  const editable = canEdit && errors.length === 0
  const canRender = errors.length === 0 && !pcTooOld
  const fileIssues = errors.filter(({ clip }) => clip === undefined)

  return (
    <section
      data-rail-end
      data-own-keys
      ref={editor}
      aria-label={TL.timeline}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it has keys of its own
      tabIndex={0}
      onKeyDown={editorKeys(desk, playhead, editable)}
      className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto px-4 pb-4 -outline-offset-1 focus-visible:outline-1"
    >
      <FileHead desk={desk} files={files} picked={picked} canEdit={canEdit} onPick={onPick} />
      {fileIssues.length > 0 && (
        <ul aria-label={TL.issues}>
          {fileIssues.map(({ where, message }) => (
            <li key={`${where}\n${message}`}>
              <Notice tone="failed">{TL.issueAt(where, message)}</Notice>
            </li>
          ))}
        </ul>
      )}
      {shown && (
        <>
          <Program timeline={shown} playhead={playhead} media={items} posters={posters} />
          {realFrame.frame && <RealFrame frame={realFrame.frame} fps={shown.fps} onClose={realFrame.close} />}
          <div className="flex flex-wrap items-center justify-between gap-x-6 gap-y-2">
            <Transport playhead={playhead} />
            <div className="flex flex-wrap items-center gap-2">
              <Button disabled={realFrame.busy || !canRender} onClick={realFrame.renderFrame}>
                {TL.realFrame}
              </Button>
              <Button
                variant="primary"
                disabled={output.shown?.state === 'running' || !canRender}
                onClick={output.start}
              >
                {TL.export}
              </Button>
            </div>
          </div>
          {output.shown && <ExportLine view={output.shown} shell={shell} />}
          {lost && lost.size > 0 && <Notice tone="failed">{TL.lost(lost)}</Notice>}
          {missingEmoji.length > 0 && <Notice tone="waiting">{TL.missingEmoji(missingEmoji)}</Notice>}
          {pcTooOld && <Notice tone="waiting">{TL.oldPcV2}</Notice>}
          {editable && (
            <ExportSettings timeline={desk.base ?? shown} subtitles={subtitles} onApply={desk.apply} />
          )}
          <LaneView
            desk={desk}
            playhead={playhead}
            peaks={peaks}
            posters={posters}
            timeline={shown}
            editable={editable}
          />
          <p className="text-xs text-muted-foreground">
            {canEdit ? (editable ? TL.hint : TL.fixFirst) : TL.readOnly}
          </p>
          <Bin timeline={shown} sources={sources} unused={unused} />
        </>
      )}
    </section>
  )
}
