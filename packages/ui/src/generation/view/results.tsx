import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { Button } from '../../kit'
import { Gallery } from '../results/gallery'
import { Viewer } from '../results/viewer'
import { IMG, VID } from '../texts'
import type { GraphDesk } from './graph-desk'
import { RoomPicker } from './room-picker'
import type { ShownWork } from './shown-work'

interface Props {
  client: EngineClient
  sessionKey: string
  desk: GraphDesk
  shown: ShownWork
  /** Team rooms can be reached from here. */
  canShare: boolean
}

/** What the graph's runs have made: to look at, and to pass on. */
export const Results = ({ client, sessionKey, desk, shown, canShare }: Props) => {
  const { results, latestPictures } = shown
  const [viewed, setViewed] = useState<string>()
  const [sharing, setSharing] = useState<readonly string[]>()

  const passOn = (files: readonly string[], toDoc: string) => (
    <>
      <Button
        size="sm"
        onClick={() => {
          setViewed(undefined)
          desk.toDoc(files)
        }}
      >
        {toDoc}
      </Button>
      {canShare && (
        <Button
          size="sm"
          onClick={() => {
            setViewed(undefined)
            setSharing(files)
          }}
        >
          {IMG.toRoom}
        </Button>
      )}
    </>
  )
  return (
    <>
      <Gallery
        results={results}
        onOpen={({ file }) => setViewed(file)}
        actions={latestPictures.length > 0 && passOn(latestPictures, IMG.toDocAll)}
      />
      {viewed !== undefined && (
        <Viewer
          client={client}
          sessionKey={sessionKey}
          file={viewed}
          actions={passOn([viewed], IMG.toDoc)}
          onFailed={(error) => desk.fail(error, VID.oldPc)}
          onClose={() => setViewed(undefined)}
        />
      )}
      {sharing && (
        <RoomPicker
          client={client}
          onPick={(id, room) => desk.toRoom(sharing, id, room).then(() => setSharing(undefined))}
          onFailed={(error) => {
            setSharing(undefined)
            desk.fail(error)
          }}
          onClose={() => setSharing(undefined)}
        />
      )}
    </>
  )
}
