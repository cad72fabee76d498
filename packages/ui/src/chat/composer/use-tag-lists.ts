import type { EngineClient, NetworkComputer, SessionView } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { useInterval } from '../../kit'
import type { ChatTarget } from '../chat-target'
import { atNoteOf, type TagProject } from './tags'

const COMPUTERS_REFRESH_MS = 60_000

/** What a message can tag. */
export interface TagLists {
  projects: readonly TagProject[]
  computers: readonly NetworkComputer[]
  /** Why the list of computers is empty. */
  atNote?: string
}

export const useTagLists = (client: EngineClient, target: ChatTarget, view: SessionView | null): TagLists => {
  const canTag = target.kind === 'session' && view?.tags === true
  const projects = useTagProjects(client, view?.projectId, canTag)
  const computers = useTagComputers(client, canTag)
  return { projects, computers, atNote: atNoteOf(target.kind, canTag, view !== null, computers.length) }
}

const useTagProjects = (client: EngineClient, here: string | null | undefined, on: boolean) => {
  const { answer } = useAnswer(
    client,
    'project.list',
    on ? {} : null,
    ({ type }) => type === 'project.changed',
  )
  return answer?.projects.filter(({ id }) => id !== here) ?? []
}

const useTagComputers = (client: EngineClient, on: boolean) => {
  const { answer, problem, reload } = useAnswer(client, 'network.computers', on ? {} : null)
  useInterval(reload, COMPUTERS_REFRESH_MS, on)
  return problem === undefined ? (answer?.computers ?? []) : []
}
