/*
 * Lists who takes part in a room: a fixed row for the AI, then one row per member with the online
 * mark and the state of the member's PC. `PeopleList` chooses the texts and `Person` only arranges
 * them.
 */
import type { RoomMember } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { classes } from '../../kit'
import { Avatar } from '../marks'
import { ROOM } from '../texts'

type Props = {
  members: readonly RoomMember[]
  project?: boolean
  /** Null while it is unknown who is online. */
  online: ReadonlySet<string> | null
}

/**
 * While `online` is null, the avatar gets undefined instead of false, so unknown is kept apart
 * from offline. The GitHub login is shown only for a member with both `auto` and `github`;
 * otherwise `line` is falsy and `Person` leaves out the paragraph.
 */
export const PeopleList = ({ members, project = false, online }: Props) => (
  <ul>
    <Person avatar={<Avatar name="AI" ai />} name="AI" line={project ? ROOM.aiInProject : ROOM.aiAnswers} />
    {members.map(({ userId, name, auto, github, pc }) => (
      <Person
        key={userId}
        avatar={<Avatar name={name} online={online?.has(userId)} />}
        name={
          <>
            {name}
            {online?.has(userId) && <span className="sr-only"> · {ROOM.online}</span>}
          </>
        }
        line={auto && github && ROOM.githubLogin(github)}
      >
        <span className={classes('text-xs', pc?.on ? 'text-success' : 'text-muted-foreground')}>
          {pc ? (pc.on ? ROOM.pcOn : ROOM.pcOff) : ROOM.noPc}
        </span>
      </Person>
    ))}
  </ul>
)

type PersonProps = { avatar: ReactNode; name: ReactNode; line: ReactNode; children?: ReactNode }

const Person = ({ avatar, name, line, children }: PersonProps) => (
  <li className="flex items-center gap-3 px-3 py-2">
    {avatar}
    <div className="min-w-0 flex-1">
      <p className="truncate text-sm font-medium">{name}</p>
      {line && <p className="text-xs text-muted-foreground">{line}</p>}
    </div>
    {children}
  </li>
)
