/*
 * Turns a table of sample projects into containers on a node and writes each project's files into
 * its container's data folder. A sample's position in the table decides its host port, while its
 * kind becomes a label. What a sample leaves out, such as its volumes, comes from the defaults in
 * `installEnvironments`.
 */
import { environmentOf } from '../fleet/environment';
import type { FleetPeer } from '../fleet/peer';
import { KEEP_ALIVE_COMMAND, MANAGED_COMMAND } from '../fleet/runtime-common';

interface Sample {
  /**
   * Ends up in the `kvr.kind` label and is not passed to the container as a setting.
   */
  kind: string;
  name: string;
  image: string;
  /**
   * The port inside the container; the one on the host is derived from the sample's position.
   */
  port: number;
  cmd: string[];
  /**
   * Replaces the default `/app` and `/kvr` entirely, so a sample that needs one of them besides
   * its own has to repeat it.
   */
  volumes?: string[];
  /** By their paths in the container's data folder. */
  files: Record<string, string>;
}

/** The smallest ZIP file: one without entries. */
const EMPTY_JAR = 'PK\x05\x06'.padEnd(22, '\0');

/**
 * Inserting or moving an entry changes the host ports of those after it.
 */
const SAMPLES: Sample[] = [
  {
    kind: 'php',
    name: 'php-blog',
    image: 'php:8.4-apache',
    port: 80,
    cmd: ['apache2-foreground'],
    volumes: ['/var/www/html', '/www-config'],
    files: { 'var/www/html/public/index.php': "<?php\necho '你好';\n" },
  },
  {
    kind: 'nodejs',
    name: 'nodejs-shop',
    image: 'node:24',
    port: 3000,
    cmd: MANAGED_COMMAND,
    files: {
      'app/index.js': "require('express')().listen(3000);\n",
      'app/package.json': JSON.stringify(
        {
          scripts: { start: 'node index.js', dev: 'node --watch index.js' },
          dependencies: { express: '^5.1.0', mysql2: '^3.14.0' },
          devDependencies: { eslint: '^9.30.0' },
        },
        null,
        2,
      ),
      'kvr/start.sh': 'exec npm start\n',
      'kvr/kvr-env': JSON.stringify([{ key: 'NODE_ENV', value: 'production' }]),
    },
  },
  {
    kind: 'bun',
    name: 'bun-hooks',
    image: 'oven/bun:1',
    port: 3000,
    // Something for "初始化" to do.
    cmd: KEEP_ALIVE_COMMAND,
    files: { 'app/index.ts': "Bun.serve({ fetch: () => new Response('ok') });\n" },
  },
  {
    kind: 'python',
    name: 'python-reports',
    image: 'python:3.13',
    port: 8000,
    cmd: MANAGED_COMMAND,
    files: {
      'app/app.py': 'from flask import Flask\n\napp = Flask(__name__)\n',
      'app/requirements.txt': 'flask==3.1.0\ngunicorn==23.0.0\n',
      'kvr/site-packages.json': JSON.stringify({ flask: '3.1.0', gunicorn: '23.0.0' }),
      'kvr/start.sh': 'exec gunicorn -w 2 -b 0.0.0.0:8000 app:app\n',
    },
  },
  {
    kind: 'go',
    name: 'golang-gateway',
    image: 'golang:1.25',
    port: 8080,
    cmd: MANAGED_COMMAND,
    files: { 'app/main.go': 'package main\n\nfunc main() {}\n' },
  },
  {
    kind: 'java',
    name: 'java-orders',
    image: 'eclipse-temurin:21',
    port: 8080,
    cmd: MANAGED_COMMAND,
    files: { 'app/app.jar': EMPTY_JAR },
  },
  {
    kind: 'binary',
    name: 'binary-worker',
    image: 'debian:bookworm-slim',
    port: 8080,
    cmd: ['/app/app', '--listen', ':8080'],
    volumes: ['/app'],
    files: { 'app/app': '#!/bin/sh\nexec sleep infinity\n' },
  },
];

/** Gives a node one runtime environment of each kind, each with a small project. */
export function installEnvironments(node: FleetPeer): void {
  for (const [index, { kind, port, files, ...settings }] of SAMPLES.entries()) {
    // The order of the keys matters: `volumes` stands before the spread so that a sample can
    // override it, while `env`, `ports` and `labels` follow and stay fixed. Host ports count up
    // from 18001, so `php-blog` at index 0 gets 18001 and `binary-worker` at index 6 gets 18007,
    // both on loopback only.
    const container = node.containers.run({
      volumes: ['/app', '/kvr'],
      ...settings,
      env: ['TZ=Asia/Shanghai'],
      ports: { [`${port}/tcp`]: [{ hostIp: '127.0.0.1', hostPort: String(18_001 + index) }] },
      labels: { 'managed-by': 'kvr', 'kvr.kind': kind },
    });
    const { write } = environmentOf(node, container);
    // Paths are relative to the data folder, so `app/index.js` has no leading slash.
    for (const [path, text] of Object.entries(files)) write(path, text);
  }
}
