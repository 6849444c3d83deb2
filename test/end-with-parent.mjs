// Loaded into a console that a test has started: a killed test run must not leave it behind.
const parent = process.ppid;
setInterval(() => process.ppid === parent || process.exit(1), 2000).unref();
