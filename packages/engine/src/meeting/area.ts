/*
 * Connects meetings to the engine without loading their service until it is needed. Calls go
 * through a table of forwarding handlers to one lazy loader, which imports, creates and starts the
 * service. Flushing and the check for running downloads look only at a service that is already
 * loaded, so they cannot cause a load. The service's folders and the choice of the account that
 * answers a question are settled here too.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import type { MeetingMethods } from '@pelmoria/contract'
import type { AccountStore } from '../accounts'
import type { AgentJobs } from '../agent-jobs'
import type { SecretPaths } from '../approvals'
import type { AppStore } from '../apps'
import type { Area } from '../area'
import { type Core, type Handlers, LazyService } from '../core'
import type { ProjectStore } from '../projects'
import type { RoomServer } from '../rooms'
import type { MeetingServiceDeps } from './meeting-service'
import type { MeetingWorld } from './meeting-world'
import { MINUTES_COPY } from './minutes/texts'
import { shareMethod } from './share-method'

/** The names are listed here, since the service with their handlers is loaded later. */
const METHODS = [
  'meeting.start',
  'meeting.appendAudio',
  'meeting.noteCaptureGap',
  'meeting.stop',
  'meeting.addNote',
  'meeting.removeNote',
  'meeting.setProject',
  'meeting.process',
  'meeting.cancel',
  'meeting.deleteAudio',
  'meeting.delete',
  'meeting.deleteAll',
  'meeting.list',
  'meeting.live',
  'meeting.ask',
  'meeting.minutes',
  'meeting.nameSpeaker',
  'meeting.confirmSpeakers',
  'meeting.models',
  'meeting.downloadModels',
  'meeting.profiles',
  'meeting.profiles.rename',
  'meeting.profiles.merge',
  'meeting.profiles.delete',
  'meeting.profiles.setMe',
  'meeting.settings',
  'meeting.setSettings',
] as const

interface MeetingsNeeds {
  world: MeetingWorld & { zunDir: string; userConfigDir: string; roomServer?: RoomServer }
  meetingsDir: string
  apps: AppStore
  projects: ProjectStore
  accounts: AccountStore
  secrets: SecretPaths
  askCopilot: AgentJobs['askCopilot']
}

/** Meetings. The service is loaded by its first use, or at the start on a PC that has had meetings. */
export const meetingsArea = (core: Core, needs: MeetingsNeeds) => {
  const deps = serviceDeps(core, needs)
  const service = new LazyService(async () => {
    const { createMeetingService } = await import('./meeting-service')
    const meetings = await createMeetingService(core, deps)
    meetings.start()
    return meetings
  })

  // Each forwarder waits for the service and then calls its handler of the same name. A name that
  // is not in METHODS gets no forwarder, even if the service handles it.
  const served = Object.fromEntries(
    METHODS.map((name) => [name, async (params: never) => (await service.get()).handlers[name](params)]),
  ) as Handlers<Pick<MeetingMethods, (typeof METHODS)[number]>>
  // While `loading` is set, the list goes to the service even if the table is empty. Otherwise a
  // single stored meeting is enough to count as used.
  const isUnused = () => !service.loading && !core.db.prepare('SELECT 1 FROM meetings').get()
  const handlers: typeof served = {
    ...served,
    // Every page asks for the list when it opens. On a PC without meetings that must not load the service.
    'meeting.list': (params) => (isUnused() ? { meetings: [] } : served['meeting.list'](params)),
  }

  return {
    methods: [handlers, shareMethod(handlers, needs.world.roomServer, core.log)],
    // Goes through the forwarder, so unlike `flush` and `workingAlone` it loads the service if
    // need be.
    downloadModels: () => handlers['meeting.downloadModels']({}),
    flush: () => service.loaded?.flushForQuit(),
    workingAlone: () => service.loaded?.downloading ?? false,
    /** Without these folders the person has never used meetings, so the service need not be loaded. */
    async start() {
      // Models can be there without a meeting, and the reverse, so either folder is enough.
      if (existsSync(deps.meetingsDir) || existsSync(deps.modelsDir)) await service.get()
    },
    stop: service.stop,
  } satisfies Area & { downloadModels(): unknown; flush(): void }
}

const serviceDeps = ({ dataDir }: Core, needs: MeetingsNeeds): MeetingServiceDeps => {
  const { world, meetingsDir, apps, projects, accounts, secrets } = needs
  return {
    world,
    meetingsDir,
    modelsDir: world.modelsDir ?? path.join(dataDir, 'speech-models'),
    minutesDir: path.join(world.zunDir, MINUTES_COPY.name),
    installed: () => apps.installed('meeting'),
    // Asks with one account after another. If account A answers that it is limited and
    // `accounts.auto` is on, A joins `limited`, and the next round requests an account with ['A']
    // and sends the same prompt again.
    async askCopilot({ projectId, prompt, emptyDir }) {
      const folder = projectId && projects.get(projectId)?.dir
      // A project folder that no longer exists must not become the working directory, so the empty
      // folder takes its place.
      const cwd = folder && existsSync(folder) ? folder : emptyDir
      const limited: string[] = []
      for (;;) {
        const account = accounts.nextAvailable(limited)
        const accountDir = account ? accounts.dirOf(account) : world.userConfigDir
        const answer = await needs.askCopilot({ cwd, accountDir, prompt }, secrets)
        // Failures other than a limit are returned as they are. Without a stored account the
        // question ran with the user's config folder; there is then nothing to add to `limited`,
        // and another round would only repeat the same call.
        if (answer.ok || !answer.limited || !account || !accounts.auto) return answer
        limited.push(account)
      }
    },
  }
}
