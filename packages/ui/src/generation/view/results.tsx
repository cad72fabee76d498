import type { EngineClient } from '@pelmoria/contract'
import { Button } from '../../kit'
import { Gallery } from '../results/gallery'
import { Viewer } from '../results/viewer'
import { IMG, VID } from '../texts'
import type { Chosen, GraphDesk } from './graph-desk'
import { RoomPicker } from './room-picker'
import type { ShownWork } from './shown-work'

interface Props {
  desk: GraphDesk
  /** Whether results can be shared in team rooms. That works only in the application on this PC. */
  canShare: boolean
}

/** The results of the graph's runs, which can be opened and shared. */
export const Results = ({ shown, ...host }: Props & { shown: ShownWork }) => {
  const { results, latestPictures } = shown
  return (
    <Gallery
      results={results}
      onOpen={({ file }) => host.desk.view(file)}
      actions={
        latestPictures.length > 0 && (
          <ShareButtons {...host} chosen={host.desk.withTitle(...latestPictures)} toDoc={IMG.toDocAll} />
        )
      }
    />
  )
}

const ShareButtons = ({ desk, canShare, chosen, toDoc }: Props & { chosen: Chosen; toDoc: string }) => (
  <>
    <Button size="sm" onClick={() => desk.toDoc(chosen)}>
      {toDoc}
    </Button>
    {canShare && (
      <Button size="sm" onClick={() => desk.pickRoom(chosen)}>
        {IMG.toRoom}
      </Button>
    )}
  </>
)

/** The dialogs: a result as large as the window, or the choice of a team room. */
export const ResultDialogs = ({
  client,
  sessionKey,
  ...host
}: Props & { client: EngineClient; sessionKey: string }) => {
  const { desk } = host
  const { viewed, sharing } = desk.state
  const [file] = viewed?.files ?? []
  return (
    <>
      {viewed && file !== undefined && (
        <Viewer
          client={client}
          sessionKey={sessionKey}
          file={file}
          actions={<ShareButtons {...host} chosen={viewed} toDoc={IMG.toDoc} />}
          onFailed={(error) => desk.fail(error, VID.oldPc)}
          onClose={() => desk.view(undefined)}
        />
      )}
      {sharing && (
        <RoomPicker
          client={client}
          onPick={desk.shareInRoom}
          onFailed={(error) => {
            desk.pickRoom(undefined)
            desk.fail(error)
          }}
          onClose={() => desk.pickRoom(undefined)}
        />
      )}
    </>
  )
}
