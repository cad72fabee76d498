// The agent programs' own tools. Ours are declared by their areas.

export const READ_TOOLS = ['Read', 'Glob', 'Grep']
export const WEB_TOOLS = ['WebFetch', 'WebSearch']
export const WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit']
export const TODO_TOOLS = ['TaskCreate', 'TaskGet', 'TaskList', 'TaskUpdate']
/** "Monitor" runs a command in the background and reads what it prints. */
export const SHELL_TOOLS = ['Bash', 'PowerShell', 'Monitor']
