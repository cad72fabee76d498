import type { Automation } from '@pelmoria/contract'
import type { CheckDefinition } from '../check-definition'
import type { ProjectJobs } from '../declared/project-jobs'
import { DECLARED_COPY } from '../declared/texts'
import type { AutomationSender } from './automation-sender'
import type { KnownEvents } from './automation-store'

export const afterText = (event: string, events: KnownEvents): string =>
  DECLARED_COPY.after(events.get(event) ?? event)

/** A check whose run only sends the automation's message. The assistant answers it in its own conversation. */
export const automationCheck = (
  automation: Automation,
  sender: AutomationSender,
  events: KnownEvents,
): CheckDefinition => {
  const { id, title, schedule, after, prompt } = automation
  return {
    id,
    title,
    schedule,
    ...(after && { scheduleText: afterText(after, events) }),
    automation: { prompt, ...(after && { after }) },
    since: automation.updatedAt ?? automation.createdAt,
    busy: () => sender.busy(automation),
    queued: () => sender.queued(),
    run: () => sender.send(automation),
  }
}

/** A check for a step that a project's own scripts run after a job. Its run asks the assistant to repeat the step. */
export const stepCheck = (
  step: ProjectJobs['steps'][number],
  sender: AutomationSender,
  events: KnownEvents,
): CheckDefinition => {
  const { checkId, title, after, project, dir, rerun, about, last } = step
  const prompt = DECLARED_COPY.rerun(dir, rerun, step.ref, step.sub)
  const request = { id: checkId, title: step.id, prompt, schedule: '' }
  return {
    id: checkId,
    title,
    schedule: '',
    scheduleText: afterText(after, events),
    automation: { prompt, after, declared: { project, dir, rerun, about, last } },
    busy: () => sender.busy(request),
    run: () => sender.send(request),
  }
}
