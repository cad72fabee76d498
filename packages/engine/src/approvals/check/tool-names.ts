/** Full names of tools that an in-app tool server offers to agents. */
const appTools = (server: string, names: string): string[] =>
  names.split(' ').map((name) => `mcp__pelmoria-${server}__${name}`)

export const READ_TOOLS = ['Read', 'Glob', 'Grep']
export const WEB_TOOLS = ['WebFetch', 'WebSearch']
export const WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit']
export const TODO_TOOLS = ['TaskCreate', 'TaskGet', 'TaskList', 'TaskUpdate']
/** "Monitor" runs a command in the background and reads what it prints. */
export const SHELL_TOOLS = ['Bash', 'PowerShell', 'Monitor']

export const NETWORK_AUTO = appTools('network', 'list_team check_inbox ask_user')
export const CHECK_INBOX = 'mcp__pelmoria-network__check_inbox'
export const TEAM_SEND = 'mcp__pelmoria-network__send_message'
/** All that a check may use. */
export const CHECK_TOOLS = [...READ_TOOLS, ...appTools('network', 'list_team check_inbox')]

export const TERMINAL_TOOLS = appTools('terminal', 'terminal_read terminal_type')
export const AUTOMATION_CHANGES = appTools('automations', 'automation_save automation_remove')

const BROWSER_READ_TOOLS = appTools(
  'browser',
  'browser_snapshot browser_screenshot browser_tabs browser_tab browser_resize',
)
export const BROWSER_ACT_TOOLS = appTools(
  'browser',
  'browser_navigate browser_click browser_type browser_key',
)

export const IMAGE_RUN = 'mcp__pelmoria-image__image_run'
const IMAGE_READ_TOOLS = appTools('image', 'image_models image_results image_pcs video_story_get')
const IMAGE_WRITE_TOOLS = appTools('image', 'image_graph_create image_graph_edit video_story')
const IMAGE_TIMELINE_TOOLS = appTools(
  'image',
  'video_timeline_check video_timeline_frames video_timeline_export video_timeline_srt',
)

export const DISPATCH_UNASKED = appTools('dispatch', 'dispatch_agents dispatch_report')
const COORDINATOR_UNASKED = appTools(
  'coordinator',
  'thread_start thread_send thread_list thread_report owner_ask pm_inbox',
)

/** Messages within the coordinator's own threads. */
export const COORDINATOR_SENDS = appTools('coordinator', 'thread_start thread_send')

export const ROOM_POST = 'mcp__pelmoria-rooms__room_post'
export const ROOM_FILE_GET = 'mcp__pelmoria-rooms__room_file_get'
export const ROOM_ATTACH = 'mcp__pelmoria-room-answer__room_attach'
export const SHOW_UI = 'mcp__pelmoria-ui__show_ui'

export const SEND_MAIL = 'mcp__google__send_mail'
export const DRAFT_MAIL = 'mcp__google__draft_mail'
export const GOOGLE_UPLOAD = 'mcp__google__upload_file'

/** Tools of the application that only read, or that change nothing outside the conversation. */
export const UNASKED_TOOLS = [
  ...NETWORK_AUTO,
  ...BROWSER_READ_TOOLS,
  SHOW_UI,
  ...TODO_TOOLS,
  ...IMAGE_READ_TOOLS,
  ...IMAGE_WRITE_TOOLS,
  ...IMAGE_TIMELINE_TOOLS,
  ...appTools('tax', 'tax_propose_income'),
  ...COORDINATOR_UNASKED,
  ...appTools('modes', 'session_modes'),
  ...appTools('automations', 'automation_list'),
  ...appTools('rooms', 'room_list'),
]
