// The tools of the agent programs. Ours are declared in their areas.

export const READ_TOOLS = ['Read', 'Glob', 'Grep']
export const WEB_TOOLS = ['WebFetch', 'WebSearch']
export const WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit']
export const TODO_TOOLS = ['TaskCreate', 'TaskGet', 'TaskList', 'TaskUpdate']
/** "Monitor" runs a command in the background and reads its output. */
export const SHELL_TOOLS = ['Bash', 'PowerShell', 'Monitor']
