import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Client, createClient } from '@libsql/client';
import { addStarters } from './starters.ts';

/** Times are in milliseconds. Texts that let somebody in are kept as hashes only. */
const TABLES = [
  `create table if not exists accounts (
    id integer primary key,
    phone text not null unique,
    password text not null,
    author text not null, -- what others may know an author by
    created integer not null
  )`,
  `create table if not exists tokens (
    hash text primary key,
    account integer not null,
    until integer not null
  )`,
  `create table if not exists codes (
    phone text not null,
    scene text not null,
    hash text not null,
    until integer not null,
    primary key (phone, scene)
  )`,
  `create table if not exists attempts (
    name text primary key,
    count integer not null,
    until integer not null
  )`,
  `create table if not exists patterns (
    id text primary key,
    account integer, -- none: by the makers
    title text not null,
    theme text not null,
    w integer not null,
    h integer not null,
    colours integer not null,
    beads integer not null,
    nick text not null,
    status text not null, -- pending, approved, rejected or taken_down
    note text not null default '',
    hot integer not null default 0,
    submitted integer not null,
    approved integer,
    grid blob not null, -- gzipped JSON
    preview blob
  )`,
  'create index if not exists published on patterns (status, approved)',
  'create index if not exists uploads on patterns (account, status)',
  `create table if not exists reports (
    id integer primary key,
    pattern text not null,
    reason text not null,
    detail text not null,
    contact text not null,
    sent integer not null
  )`,
];

/**
 * The cloud's database: a file in this folder, or the server at the address CLOUD_DATABASE, which CLOUD_DATABASE_TOKEN
 * opens. The first start fills it with patterns, so that nobody meets an empty library.
 */
export async function openDatabase(folder: string): Promise<Client> {
  const { CLOUD_DATABASE: server, CLOUD_DATABASE_TOKEN: authToken } = process.env;
  if (!server) mkdirSync(folder, { recursive: true });
  const database = createClient({
    url: server ?? pathToFileURL(resolve(join(folder, 'cloud.db'))).href,
    ...(authToken ? { authToken } : {}),
    timeout: 5000, // the review may be writing
  });
  // Readers of a file don't wait for writers then.
  if (!server) await database.execute('pragma journal_mode = wal');
  await database.batch(TABLES, 'write');
  await addStarters(database);
  return database;
}
