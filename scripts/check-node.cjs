// Even the oldest Node.js must get as far as this message: nothing is imported, and the syntax is old.
const version = process.versions.node
const [major, minor] = version.split('.').map(Number)
const isEnough = major === 20 ? minor >= 19 : major === 22 ? minor >= 12 : major > 22
if (!isEnough) {
  console.error(`Quorvane needs Node.js 20.19 or 22.12 and newer, and this is ${version}. See https://nodejs.org`)
  process.exit(1)
}
