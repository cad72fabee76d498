/*
 * Shows the saved voices as a table in which each one can be renamed, marked as the user's own,
 * merged into another or deleted. The table owns the state that the rows share: the profile list,
 * the row being edited, the open question and the last problem. Rows start the engine calls and
 * hand the promise to `run`, which stores the answered list or shows the error. Merging and
 * deleting first go through a question.
 */
import type { EngineClient, VoiceProfileView } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { Button, Confirm, Notice, type Question } from '../../kit'
import { errorText } from '../../meetings/error-texts'
import { MenuButton } from '../../meetings/menu-button'
import { TypedName } from '../../meetings/typed-name'
import { Group, NoRows } from '../parts'
import { PROFILES_COPY as COPY } from './texts'

type Profiles = { profiles: VoiceProfileView[] }

export const VoiceProfilesTable = ({ client }: { client: EngineClient }) => {
  const { answer, set } = useAnswer(client, 'meeting.profiles', {})
  // The id of the profile whose name is being typed. There is one value for the whole table, so
  // editing a second row closes the first.
  const [editing, setEditing] = useState<string>()
  const [question, setQuestion] = useState<Question>()
  const [problem, setProblem] = useState<string>()
  const profiles = answer?.profiles ?? []
  // Takes a call that has already started. The profile methods answer with the whole new list, so
  // `set` can store it and no reload is needed.
  const run = (call: Promise<Profiles>) => {
    setProblem(undefined)
    // On failure only the problem changes; the list on the screen stays as it was.
    call.then(set, (error) => setProblem(errorText(error)))
  }
  return (
    <Group title={COPY.title} lead={COPY.lead}>
      {profiles.length === 0 ? (
        <NoRows>{COPY.empty}</NoRows>
      ) : (
        <div className="overflow-x-auto rounded-xl border">
          <table className="w-full text-left text-sm whitespace-nowrap [&_:is(th,td)]:py-2 [&_:is(th,td)]:pl-3 [&_tr>:first-child]:pl-4">
            <thead>
              <tr className="text-xs text-muted-foreground">
                {COPY.columns.map((column) => (
                  <th key={column} className="font-medium">
                    {column}
                  </th>
                ))}
                <td />
              </tr>
            </thead>
            <tbody>
              {profiles.map((profile) => (
                <ProfileRow
                  key={profile.id}
                  {...{ client, profile, run }}
                  others={profiles.filter((other) => other !== profile)}
                  editing={editing === profile.id}
                  onEdit={setEditing}
                  onAsk={setQuestion}
                />
              ))}
            </tbody>
          </table>
        </div>
      )}
      {problem && <Notice tone="failed">{problem}</Notice>}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </Group>
  )
}

type RowProps = {
  client: EngineClient
  profile: VoiceProfileView
  /**
   * The profiles other than this one, which are the possible targets of a merge.
   */
  others: VoiceProfileView[]
  editing: boolean
  run: (call: Promise<Profiles>) => void
  /**
   * Called with an id to edit that row, and without one to stop editing.
   */
  onEdit: (id?: string) => void
  onAsk: (question: Question) => void
}

const ProfileRow = ({ client, profile, others, editing, run, onEdit, onAsk }: RowProps) => {
  // `isMe` also decides what the button in the second column sends: the id for an unmarked
  // profile, null for the one that is marked already.
  const { id, name, isMe } = profile
  // Closes the field before the engine answers, so the row shows the old name until the new list
  // arrives, and keeps it if the call fails.
  const rename = (next: string) => {
    onEdit()
    run(client.call('meeting.profiles.rename', { id, name: next }))
  }
  // `kept` stays and this row's profile goes. Picking B in the row of A sends B's id as `keepId`
  // and A's as `dropId`. Swapping them would drop the wrong voice, and the question tells the user
  // that a merge cannot be undone.
  const askMerge = (kept: VoiceProfileView) =>
    onAsk({
      ...COPY.mergeQuestion(name, kept.name),
      // The outer `run` is the question's action; the inner one is the table's. The arrow function
      // delays the engine call until the question is answered.
      run: () => run(client.call('meeting.profiles.merge', { keepId: kept.id, dropId: id })),
    })
  const askDelete = () =>
    onAsk({ ...COPY.deleteQuestion(name), run: () => run(client.call('meeting.profiles.delete', { id })) })
  // Empty when this is the only profile, and then the merge menu is left out.
  const merges = others.map((other) => ({ label: COPY.mergeInto(other.name), onPick: () => askMerge(other) }))
  return (
    <tr className="border-t">
      <td className="font-medium whitespace-normal">
        {editing ? <TypedName initial={name} onSubmit={rename} onCancel={() => onEdit()} /> : name}
      </td>
      <td>
        <Button
          size="sm"
          aria-pressed={isMe}
          onClick={() => run(client.call('meeting.profiles.setMe', { id: isMe ? null : id }))}
        >
          {isMe ? COPY.me : COPY.setMe}
        </Button>
      </td>
      <td>{profile.meetings}</td>
      <td>{COPY.lastSeen(profile.lastMeetingAt)}</td>
      <td className="pr-2 text-right">
        <Button variant="ghost" size="sm" onClick={() => onEdit(id)}>
          {COPY.rename}
        </Button>
        {merges.length > 0 && <MenuButton label={COPY.merge} groups={[{ choices: merges }]} />}
        <Button variant="ghost" size="sm" className="text-danger" onClick={askDelete}>
          {COPY.delete}
        </Button>
      </td>
    </tr>
  )
}
