/*
 * Shows whether ffmpeg can be used and lets the person install or remove it, with the Blender
 * status below. The status comes from one call and is then replaced by events, so the buttons only
 * send a request and the screen changes when the engine reports back. Until a status is known the
 * whole section stays empty, the Blender part included.
 */
import type { EngineClient, FfmpegStatus } from '@pelmoria/contract'
import { Button, Notice } from '../../kit'
import { Footnote, Group, Row, Rows } from '../../settings/parts'
import { BlenderStatus } from './blender-status'
import { FFMPEG_UI } from './texts'
import { useAct } from './use-act'
import { useStatus } from './use-status'

/** The external programs that process videos: ffmpeg and Blender. */
export const VideoToolsSection = ({ client }: { client: EngineClient }) => {
  // Other event types give undefined, on which `useStatus` keeps the status it has.
  const { status } = useStatus(client, 'video.ffmpeg.status', (event) =>
    event.type === 'video.ffmpeg' ? event.status : undefined,
  )
  // No `reload` is passed, because the effect of an install or removal arrives as a `video.ffmpeg`
  // event.
  const { note, act } = useAct()
  if (!status) return null
  const { path, source, installable, bytes, phase } = status
  // An error in the engine's own status goes before the note of the last click, so only one notice
  // shows at a time.
  const problem = status.error ?? note?.children
  return (
    <>
      <Group title={FFMPEG_UI.title} lead={FFMPEG_UI.lead}>
        <Rows>
          <Row
            name={<span className="font-normal">{statusText(status)}</span>}
            actions={
              <>
                {source === null && installable && (
                  <Button
                    loading={phase === 'installing' && FFMPEG_UI.installing}
                    onClick={() => act(() => client.call('video.ffmpeg.install', {}))}
                  >
                    {FFMPEG_UI.install(bytes === null ? undefined : Math.round(bytes / 1e6))}
                  </Button>
                )}
                {source === 'installed' && (
                  <Button
                    variant="ghost"
                    className="text-danger"
                    onClick={() => act(() => client.call('video.ffmpeg.remove', {}))}
                  >
                    {FFMPEG_UI.remove}
                  </Button>
                )}
              </>
            }
          >
            {path === null && <Footnote>{installable ? FFMPEG_UI.source : FFMPEG_UI.unsupported}</Footnote>}
          </Row>
        </Rows>
        {problem && <Notice tone="failed">{problem}</Notice>}
      </Group>
      <BlenderStatus client={client} />
    </>
  )
}

const statusText = ({ path, source, version }: FfmpegStatus): string => {
  // No path means that no ffmpeg was found, so `source` and `version` are not looked at.
  if (path === null) return FFMPEG_UI.missing
  const where = source === 'installed' ? FFMPEG_UI.installed(path) : FFMPEG_UI.system(path)
  return version === null ? where : `${where} · ${version}`
}
