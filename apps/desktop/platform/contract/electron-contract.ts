/*
 * Runs the contract cases one after another against a shell built on Electron. A case that rejects
 * becomes a `failure` text, so the later cases still run and the exit code is 0 either way.
 */
import { createElectronShell } from '../electron/electron-shell.ts'
import { contractCases, prepareShell, runCase } from './contract.ts'

// Runs in Electron, and prints a line of JSON for each case.

const [directory = '', bridgeDirectory = ''] = process.argv.slice(-2)
const shell = createElectronShell({ bridgeDirectory, resourcesDirectory: directory, busyHosts: ['127.0.0.1'] })
shell.process.setUserDataDirectory(directory)
prepareShell(shell)
void run()

async function run() {
  await shell.process.whenReady()
  for (const name of Object.keys(contractCases)) {
    const failure = await runCase(shell, name).then(
      () => null,
      (error: Error) => error.stack ?? String(error),
    )
    console.log(JSON.stringify({ name, failure }))
  }
  shell.process.exit(0)
}
