/*
 * Gives an agent three tools that list, save and remove automations. Each handler turns its work
 * into a text result, and an error that the work throws becomes an error result the agent can
 * read. Saving and removing first ask `refusal`, while listing is open to each turn. The
 * operations return whole views instead of single automations, so the save handler has to search
 * the view for the row it made.
 */
import type { AutomationFields, CheckRow, ChecksView } from '@pelmoria/contract'
import { toolServer, toolText } from '../../tool-servers'
import { PROMPT_MAX, TITLE_MAX } from './automation-store'
import {
  AUTOMATIONS_INSTRUCTIONS,
  AUTOMATIONS_MCP_COPY as COPY,
  AUTOMATION_TOOL_TEXTS as TEXTS,
} from './texts'

export const AUTOMATIONS_SERVER = 'pelmoria-automations'

interface Operations {
  list(): ChecksView
  save(fields: AutomationFields): ChecksView
  /**
   * The result is ignored, so a failure has to be thrown synchronously to reach the agent;
   * otherwise it is told that the automation was removed.
   */
  remove(id: string): unknown
  /** Returns the reason why the conversation's current turn may not change automations, or null. */
  refusal(): string | null
}

/**
 * Returns an empty array for a check that is no automation, which `flatMap` then leaves out. A
 * declared step comes without `enabled` and `prompt`, but with how to run it again.
 */
const listEntry = ({ id, title, schedule, scheduleText: when, enabled, automation }: CheckRow) => {
  if (!automation) return []
  const { after, declared, prompt } = automation
  const head = { id, title, ...(after ? { after } : { schedule }), when }
  if (!declared) return { ...head, enabled, prompt }
  const { project, rerun, about, last } = declared
  return { ...head, declared: true, project, rerun, about, last }
}

const toolResultOf = async (work: () => string) => {
  try {
    return toolText(work())
  } catch (error) {
    return toolText(error instanceof Error ? error.message : String(error), true)
  }
}

const automationsToolHandlers = ({ list, save, remove, refusal }: Operations) => {
  // Asks at each call, not when the server is built, since the answer depends on the
  // conversation's current turn.
  const changeIfAllowed = (work: () => string) => {
    const refused = refusal()
    return refused ? Promise.resolve(toolText(refused, true)) : toolResultOf(work)
  }
  return {
    list: () =>
      toolResultOf(() => {
        const view = list()
        const automations = view.checks.flatMap<object>(listEntry)
        const events = view.events.map(({ id, title, project }) => ({ id, title, project }))
        return automations.length + events.length > 0 ? JSON.stringify({ automations, events }) : COPY.none
      }),
    save: (input: AutomationFields) =>
      changeIfAllowed(() => {
        // A blank id counts as none and makes a new automation. The cleaned value also replaces
        // the one in `input` below.
        const id = input.id?.trim() || undefined
        // Must be collected before `save`. If the ids were a and b and the view then holds a, b
        // and c, the new one is c.
        const earlierIds = new Set(list().checks.map((row) => row.id))
        const isSaved = (row: CheckRow) => (id ? row.id === id : !earlierIds.has(row.id))
        // Declared steps are passed over, so one that appears between the two views is not taken
        // for the new automation.
        const saved = save({ ...input, id }).checks.find(
          (row) => row.automation && !row.automation.declared && isSaved(row),
        )
        if (!saved) throw new Error(COPY.notFound)
        return COPY.saved(saved.title, saved.scheduleText, saved.id, !!saved.automation?.after)
      }),
    remove: (input: { id: string }) =>
      changeIfAllowed(() => {
        const id = input.id.trim()
        remove(id)
        return COPY.removed(id)
      }),
  }
}

/** The tool server with which an agent lists automations, and changes them when the person asks for it. */
export const automationsMcpFor = (operations: Operations) =>
  toolServer(AUTOMATIONS_SERVER, AUTOMATIONS_INSTRUCTIONS, ({ tool, z }) => {
    const handlers = automationsToolHandlers(operations)
    // The schema limits lengths only. That there is exactly one trigger, and that a title is more
    // than spaces, is left to `AutomationStore`.
    const saveShape = {
      id: z.string().max(80).optional().describe(TEXTS.saveId),
      title: z.string().min(1).max(TITLE_MAX).describe(TEXTS.title),
      schedule: z.string().max(120).optional().describe(TEXTS.schedule),
      after: z.string().max(64).optional().describe(TEXTS.after),
      prompt: z.string().min(1).max(PROMPT_MAX).describe(TEXTS.prompt),
    }
    const removeShape = { id: z.string().min(1).max(80).describe(TEXTS.removeId) }
    return [
      tool('automation_list', TEXTS.list, {}, handlers.list),
      tool('automation_save', TEXTS.save, saveShape, handlers.save),
      tool('automation_remove', TEXTS.remove, removeShape, handlers.remove),
    ]
  })
