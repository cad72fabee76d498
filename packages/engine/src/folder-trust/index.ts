export { FolderTrust } from './folder-trust'
