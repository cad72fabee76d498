/*
 * Asks the engine for the path and version of Blender and shows them, or a guide to installing it
 * when the path is null. The button repeats the question through `reload`.
 */
import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { Button } from '../../kit'
import { Footnote, Group, Row, Rows } from '../../settings/parts'
import { BLENDER_UI } from './texts'

/**
 * Maps the start of `navigator.platform` to a key of `BLENDER_UI.how`.
 */
const PLATFORMS = { Mac: 'darwin', Win: 'win32', Lin: 'linux' } as const

/** How to install Blender on the PC on which this page runs. */
const guide = () => {
  // 'MacIntel' starts with 'Mac' and gives 'darwin'. With no match the guide is undefined and the
  // footnote stays empty.
  const platform = Object.entries(PLATFORMS).find(([start]) => navigator.platform.startsWith(start))
  return platform && BLENDER_UI.how[platform[1]]
}

/** Whether Blender is on this PC. */
export const BlenderStatus = ({ client }: { client: EngineClient }) => {
  const { answer, problem, reload } = useAnswer(client, 'video.blender.status', {})
  // Tells a search started by the button from other loading, so only the former marks the button.
  const [searching, setSearching] = useState(false)
  if (!answer || problem) return null
  const { path, version } = answer
  const search = async () => {
    setSearching(true)
    await reload()
    setSearching(false)
  }
  return (
    <Group title={BLENDER_UI.title} lead={BLENDER_UI.lead}>
      <Rows>
        <Row
          name={
            <span className="font-normal">
              {path === null ? BLENDER_UI.missing : BLENDER_UI.found(path, version)}
            </span>
          }
          actions={
            <Button loading={searching && BLENDER_UI.recheck} onClick={search}>
              {BLENDER_UI.recheck}
            </Button>
          }
        >
          {path === null && <Footnote>{guide()}</Footnote>}
        </Row>
      </Rows>
      <Footnote>{BLENDER_UI.script}</Footnote>
    </Group>
  )
}
