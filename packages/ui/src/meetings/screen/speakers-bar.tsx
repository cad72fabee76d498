/*
 * Draws one chip per speaker of a meeting and turns menu picks, typed names and the confirm-all
 * button into engine calls. Each of these calls goes through `run`, which closes the typing row,
 * passes the returned meeting up and then reloads the voice profiles. A choice that carries a
 * question is held in state first, and its call starts only from the confirmation. The speakers
 * themselves come from the parent, so a chip changes only after `onChange` has led to new props.
 */
import type { EngineClient, MeetingSpeakerView, MeetingView, NameChoice } from '@pelmoria/contract'
import { type MouseEvent, useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { useChange } from '../../client/use-change'
import { Button, Confirm, classes, Notice, type Question } from '../../kit'
import { errorText } from '../error-texts'
import { MenuButton } from '../menu-button'
import { SPEAKER_COPY as COPY, minutesText } from '../texts'
import { TypedName } from '../typed-name'
import { actionLabel, type NamingEntry, speakerName, speakerNameChoices } from './speaker-choices'

type Props = { client: EngineClient; meeting: MeetingView; onChange: (meeting: MeetingView) => void }

/**
 * The missing profile is checked first. Otherwise an unnamed speaker would match an undefined
 * `meId` and be coloured as the person.
 */
const chipTone = ({ profileId }: MeetingSpeakerView, meId?: string) => {
  if (!profileId) return 'bg-background'
  return profileId === meId ? 'border-transparent bg-accent-soft' : 'border-transparent bg-info/10'
}

/** A chip for each speaker, with the menu that names them. */
export const SpeakersBar = ({ client, meeting: { id, speakers }, onChange }: Props) => {
  const { answer, reload } = useAnswer(client, 'meeting.profiles', {})
  const profiles = answer?.profiles ?? []
  const meId = profiles.find(({ isMe }) => isMe)?.id
  const [typingFor, setTypingFor] = useState<number>()
  // Looked up again on each render, so the typing row disappears by itself when the speaker is no
  // longer in the meeting, for example after a merge. Speaker numbers start at 0, so `typingFor`
  // must not be tested for truthiness.
  const typed = speakers.find(({ n }) => n === typingFor)
  const [question, setQuestion] = useState<Question>()
  const [problem, setProblem] = useState<string | null>(null)
  const { busy, change } = useChange(setProblem, errorText)

  const closeTyping = () => setTypingFor(undefined)
  const run = (call: () => Promise<{ meeting: MeetingView }>) => {
    closeTyping()
    return change(async () => {
      // The chips can update before the profile reload ends. If the call rejects, neither step
      // runs.
      onChange((await call()).meeting)
      await reload()
    })
  }
  const nameSpeaker = (speaker: number, as: NameChoice) =>
    run(() => client.call('meeting.nameSpeaker', { id, speaker, as }))
  const menuOf = (speaker: MeetingSpeakerView) => {
    const entries = speakerNameChoices(speaker, speakers, profiles)
    const pick = ({ label, choice, question }: NamingEntry) => {
      // Shadows the outer `run` but still ends up there through `nameSpeaker`. The question
      // arrives without a `run`, so the call is attached here.
      const run = () => nameSpeaker(speaker.n, choice)
      return { label, onPick: () => (question ? setQuestion({ ...question, run }) : run()) }
    }
    return [
      { choices: entries.first.map(pick) },
      { heading: COPY.known, choices: entries.profiles.map(pick) },
      { choices: [{ label: COPY.type, onPick: () => setTypingFor(speaker.n) }] },
      { choices: entries.sameAs.map(pick) },
    ]
  }
  // `disabled` would take the keyboard focus away.
  const whileBusy = busy && { 'aria-disabled': true, onClick: (event: MouseEvent) => event.preventDefault() }
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        {speakers.map((speaker) => (
          <div
            key={speaker.n}
            className={classes(
              'flex min-w-0 items-center gap-1 rounded-full border py-0.5 pr-0.5 pl-3 text-sm',
              chipTone(speaker, meId),
            )}
          >
            <span className="truncate font-medium">
              {speakerName(speaker)} · {minutesText(speaker.seconds)}
              {speaker.auto && COPY.auto}
            </span>
            <MenuButton label={actionLabel(speaker)} groups={menuOf(speaker)} {...whileBusy} />
          </div>
        ))}
        {speakers.some(({ auto }) => auto) && (
          <Button onClick={() => run(() => client.call('meeting.confirmSpeakers', { id }))} {...whileBusy}>
            {COPY.confirmAll}
          </Button>
        )}
      </div>
      {typed && (
        <div className="flex flex-wrap items-center gap-2 pl-3 text-sm">
          <span className="font-medium">{speakerName(typed)}</span>
          <TypedName
            key={typed.n}
            onSubmit={(newName) => nameSpeaker(typed.n, { newName })}
            onCancel={closeTyping}
          />
        </div>
      )}
      {problem && <Notice tone="failed">{problem}</Notice>}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </div>
  )
}
