import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { useRef } from 'react'
import { Button, FileInput, MicIcon, Notice, Switch, UploadIcon } from '../../kit'
import { useStored } from '../../sidebar/use-stored'
import { isCapturing, meetingBusyReason } from '../recorder/derived'
import { IMPORT_ACCEPT, importAudioFile } from '../recorder/import-audio'
import { startMeetingRecording } from '../recorder/recording'
import { useMeetingRecorderStore } from '../recorder/store'
import { CONTROLS_COPY, MEET_COPY } from '../texts'

const MEET_KEY = 'pelmoria.meeting.meetTab'
const HINT = 'text-xs text-muted-foreground'

type Props = { client: EngineClient; shell?: DesktopShell; remote: boolean; projectId?: string }

export const RecordControls = ({ client, shell, remote, projectId }: Props) => {
  const meetingTab = remote ? undefined : shell?.meetingTab
  const [withTab, setWithTab] = useStored(
    MEET_KEY,
    (text) => text !== 'off',
    (on) => (on ? 'on' : 'off'),
  )
  const busy = useMeetingRecorderStore((state) => meetingBusyReason(state, client))
  const tabAudio = useMeetingRecorderStore((state) => (isCapturing(state) ? state.tabAudio : null))
  const error = useMeetingRecorderStore(({ phase, captureError }) => (phase === 'idle' ? captureError : null))
  const picker = useRef<HTMLInputElement>(null)

  const options = { device: remote, projectId }
  const record = () =>
    startMeetingRecording(client, { ...options, meetingTab: withTab ? meetingTab : undefined })
  const button = { disabled: busy !== null, title: busy ? CONTROLS_COPY.busy[busy] : undefined }
  return (
    <div className="flex flex-col gap-2">
      <Button variant="primary" size="lg" {...button} onClick={record}>
        <MicIcon size={16} />
        {CONTROLS_COPY.record}
      </Button>
      <Button {...button} onClick={() => picker.current?.click()}>
        <UploadIcon size={14} />
        {CONTROLS_COPY.import}
      </Button>
      <FileInput
        ref={picker}
        accept={IMPORT_ACCEPT}
        onFiles={([file]) => file && importAudioFile(file, client, options)}
      />
      <div className="flex flex-col gap-1.5 px-1 pt-1">
        {meetingTab && (
          <>
            <Switch
              checked={withTab}
              disabled={button.disabled}
              onChange={({ target }) => setWithTab(target.checked)}
            >
              <span className="text-xs">{MEET_COPY.box}</span>
            </Switch>
            <p className={HINT}>{MEET_COPY.consent}</p>
          </>
        )}
        {tabAudio && (
          <p role="status" className={tabAudio === 'on' ? HINT : 'text-xs text-warning'}>
            {MEET_COPY[tabAudio]}
          </p>
        )}
        {busy && <p className={HINT}>{button.title}</p>}
        {remote && !busy && <p className={HINT}>{CONTROLS_COPY.remote}</p>}
        {error && <Notice tone="failed">{error}</Notice>}
      </div>
    </div>
  )
}
