export { startAppMirror } from './start-app-mirror'
