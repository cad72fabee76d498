export { addProject, type ProjectDeps, projectMethods } from './methods'
export { folderExists, ProjectStore } from './project-store'
export { PROJECTS_SERVER, projectsMcpFor } from './tools'
