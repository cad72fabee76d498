/*
 * Shows where meeting recordings are kept and how much space they take, sets when the audio is
 * deleted, and deletes all meetings after a confirmation. The values come from `meeting.settings`.
 * Engine calls and opening the folder go through `change`, which gets `setProblem` and `errorText`
 * for reporting a failure.
 */
import { AUDIO_RETENTIONS, type AudioRetention } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { useChange } from '../../client/use-change'
import { Button, Confirm, fieldClass, Notice } from '../../kit'
import { errorText } from '../../meetings/error-texts'
import { meetingBusyReason } from '../../meetings/recorder/derived'
import { forgetMeetingsOf } from '../../meetings/recorder/owners'
import { useMeetingRecorderStore } from '../../meetings/recorder/store'
import { Group, Row, Rows } from '../parts'
import type { SectionProps } from '../settings-section'
import { STORAGE_COPY as COPY, RETENTION } from './texts'

export const Storage = ({ client, shell }: Pick<SectionProps, 'client' | 'shell'>) => {
  const { answer: view, reload } = useAnswer(client, 'meeting.settings', {})
  // A reason, as opposed to null, disables the button that opens the delete question.
  const busy = useMeetingRecorderStore((state) => meetingBusyReason(state, client))
  const [asking, setAsking] = useState(false)
  const [problem, setProblem] = useState<string | null>(null)
  const { change } = useChange(setProblem, errorText)
  // The reload is chained inside the change, so it follows only a successful call. The select
  // shows `view.audioRetention` and no local copy, so a new choice becomes visible with the
  // reloaded answer. Until the first answer it is disabled and shows 'never'.
  const setRetention = (audioRetention: AudioRetention) =>
    change(() => client.call('meeting.setSettings', { audioRetention }).then(reload))
  // The order matters: `forgetMeetingsOf` waits for the engine call to succeed, so a failed
  // deletion leaves the recorder's meetings of this client alone. Unlike in `setRetention`, the
  // reload hangs on the promise that `change` returns.
  const deleteAll = () =>
    change(() => client.call('meeting.deleteAll', {}).then(() => forgetMeetingsOf(client))).then(reload)
  return (
    <Group title={COPY.title}>
      <Rows>
        <Row
          name={COPY.folder}
          note={
            view && (
              <>
                <p>{view.dir}</p>
                <p>{COPY.used(view.totalBytes)}</p>
              </>
            )
          }
          actions={
            shell &&
            view && <Button onClick={() => change(() => shell.openPath(view.dir))}>{COPY.openFolder}</Button>
          }
        />
        <Row
          name={COPY.retention}
          note={COPY.retentionNote}
          actions={
            <select
              aria-label={COPY.retention}
              disabled={!view}
              value={view?.audioRetention ?? 'never'}
              onChange={({ target }) => setRetention(target.value as AudioRetention)}
              className={fieldClass('w-auto')}
            >
              {AUDIO_RETENTIONS.map((retention) => (
                <option key={retention} value={retention}>
                  {RETENTION[retention]}
                </option>
              ))}
            </select>
          }
        />
      </Rows>
      <Button
        variant="outline"
        className="self-start text-danger"
        disabled={busy !== null}
        onClick={() => setAsking(true)}
      >
        {COPY.deleteAll}
      </Button>
      {problem && <Notice tone="failed">{problem}</Notice>}
      {asking && (
        <Confirm question={{ ...COPY.deleteQuestion, run: deleteAll }} onClose={() => setAsking(false)} />
      )}
    </Group>
  )
}
