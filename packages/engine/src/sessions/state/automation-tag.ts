const PREFIX = 'automation:'

/** The tag of the messages and turns of one automation. */
export const automationTag = (id: string): string => PREFIX + id

export const isAutomationTag = (tag: string | null): boolean => tag?.startsWith(PREFIX) === true
