// Somebody's phone, with the encryption of today's Matrix clients.
//
// phone_for_tests.mjs HOMESERVER USER DEVICE PASSWORD: each line on standard input is a list of a command and what it
// takes, and is answered with a line of what it gives, or with {"failed": why}. The commands stand below.
import { createRequire } from "node:module";
import { createInterface } from "node:readline";
import { webcrypto } from "node:crypto";

globalThis.crypto ??= webcrypto; // Debian's node has it only there
const crypto = createRequire(`${process.cwd()}/build/`)("@matrix-org/matrix-sdk-crypto-wasm");
const { DeviceId, DeviceLists, RequestType, RoomId, UserId } = crypto;

const [homeserver, name, device, password] = process.argv.slice(2);
const patience = 30_000; // for anything that a command waits for

let token = "";
let position = "";
const rooms = new Map(); // by id: who is in it, its encryption and its events

async function ask(method, path, body) {
  const answer = await fetch(`${homeserver}/_matrix/client/v3/${path}`, {
    method,
    headers: token ? { Authorization: `Bearer ${token}` } : {},
    body: typeof body === "object" ? JSON.stringify(body) : body,
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path}: ${answer.status} ${text}`);
  return text;
}

const login = JSON.parse(
  await ask("POST", "login", {
    type: "m.login.password",
    identifier: { type: "m.id.user", user: name },
    password,
    device_id: device,
  }),
);
token = login.access_token;
const me = () => new UserId(login.user_id);
const machine = await crypto.OlmMachine.initialize(me(), new DeviceId(login.device_id));
const anybody = () => new crypto.DecryptionSettings(crypto.TrustRequirement.Untrusted);

let transaction = 0;
const places = {
  [RequestType.KeysUpload]: () => ["POST", "keys/upload"],
  [RequestType.KeysQuery]: () => ["POST", "keys/query"],
  [RequestType.KeysClaim]: () => ["POST", "keys/claim"],
  [RequestType.SignatureUpload]: () => ["POST", "keys/signatures/upload"],
  [RequestType.ToDevice]: (request) => ["PUT", `sendToDevice/${request.event_type}/${request.txn_id}`],
};

async function send(request) {
  if (!request) return;
  const answer = await ask(...places[request.type](request), request.body);
  if (request.id) await machine.markRequestAsSent(request.id, request.type, answer);
}

async function sendAll(requests) {
  for (const request of requests) await send(request);
}

async function open(room, event) {
  if (event.type !== "m.room.encrypted") return event;
  try {
    const opened = await machine.decryptRoomEvent(JSON.stringify(event), new RoomId(room), anybody());
    const { type, content } = JSON.parse(opened.event);
    return { ...event, type, content, encrypted: true };
  } catch (error) {
    return { ...event, error: String(error.message ?? error) };
  }
}

function roomOf(id) {
  if (!rooms.has(id)) rooms.set(id, { members: new Set(), encrypted: false, events: [] });
  return rooms.get(id);
}

async function take(id, news) {
  const room = roomOf(id);
  for (const event of [...(news.state?.events ?? []), ...(news.timeline?.events ?? [])]) {
    if (event.type === "m.room.encryption") room.encrypted = true;
    if (event.type !== "m.room.member") continue;
    const inside = ["join", "invite"].includes(event.content.membership);
    room.members[inside ? "add" : "delete"](event.state_key);
  }
  room.events.push(...(news.timeline?.events ?? []));
  if (room.encrypted) await machine.updateTrackedUsers([...room.members].map((user) => new UserId(user)));
}

// Takes in what is new, after waiting for it, and sends what that asks for.
async function sync(wait = 0) {
  const answer = JSON.parse(await ask("GET", `sync?timeout=${wait}${position && `&since=${position}`}`));
  const people = (list) => (list ?? []).map((user) => new UserId(user));
  await machine.receiveSyncChanges(
    JSON.stringify(answer.to_device?.events ?? []),
    new DeviceLists(people(answer.device_lists?.changed), people(answer.device_lists?.left)),
    new Map([["signed_curve25519", 0], ...Object.entries(answer.device_one_time_keys_count ?? {})]),
    new Set(),
    anybody(),
  );
  for (const [id, news] of Object.entries(answer.rooms?.join ?? {})) await take(id, news);
  position = answer.next_batch;
  await sendAll(await machine.outgoingRequests());
  for (const [id, room] of rooms) room.events = await Promise.all(room.events.map((event) => open(id, event)));
}

// What `look` finds, as soon as it does.
async function until(look) {
  for (const end = Date.now() + patience; Date.now() < end; await sync(1000)) {
    const found = await look();
    if (found) return found;
  }
  throw new Error("waited in vain");
}

let verification;

const commands = {
  // Makes the account's keys for signing its devices, and signs this one.
  async crossSign() {
    const requests = await machine.bootstrapCrossSigning(true);
    await send(requests.uploadKeysRequest);
    const keys = JSON.parse(requests.uploadSigningKeysRequest.body);
    await ask("POST", "keys/device_signing/upload", { ...keys, auth: { type: "m.login.password", password } });
    await send(requests.uploadSignaturesRequest);
    await sync();
  },

  // Waits for a message with this text, and gives its event as it was inside.
  async read(room, text) {
    return await until(() => roomOf(room).events.find((event) => event.content.body === text));
  },

  // All events of a room.
  async events(room) {
    await sync();
    return roomOf(room).events;
  },

  // Sends an event; `strict` keeps its key back from devices that their owners have not signed. Gives its id.
  async write(room, type, content, strict = false) {
    await sync();
    const { members, encrypted } = roomOf(room);
    const path = (type) => `rooms/${encodeURIComponent(room)}/send/${type}/${device}-${transaction++}`;
    if (!encrypted) return JSON.parse(await ask("PUT", path(type), content)).event_id;
    const people = () => [...members].map((user) => new UserId(user));
    const settings = new crypto.EncryptionSettings();
    if (strict) settings.sharingStrategy = crypto.CollectStrategy.identityBasedStrategy();
    await send(await machine.getMissingSessions(people()));
    await sendAll(await machine.shareRoomKey(new RoomId(room), people(), settings));
    const sealed = await machine.encryptRoomEvent(new RoomId(room), type, JSON.stringify(content));
    return JSON.parse(await ask("PUT", path("m.room.encrypted"), sealed)).event_id;
  },

  // Ends the key with which the room's messages were sealed so far.
  async renewKey(room) {
    await machine.invalidateGroupSession(new RoomId(room));
  },

  // Asks another device of this account for a verification, or accepts its request, and gives the emoji.
  async compare(other, asks) {
    await sync();
    const emoji = [crypto.VerificationMethod.SasV1];
    if (asks) {
      const found = await until(() => machine.getDevice(me(), new DeviceId(other)));
      const [request, message] = found.requestVerification(emoji);
      await send(message);
      await until(() => request.isReady());
      const [sas, start] = await request.startSas();
      await send(start);
      verification = sas;
    } else {
      const isOpen = (request) => !request.isDone() && !request.isCancelled();
      const request = await until(() => machine.getVerificationRequests(me()).find(isOpen));
      await send(request.acceptWithMethods(emoji));
      verification = await until(() => request.getVerification());
      await send(verification.accept());
    }
    return (await until(() => verification.isCancelled() || verification.emoji())).map((emoji) =>
      emoji.symbol.replace("\uFE0F", ""), // the sign alone, without the wish for a picture in colour
    );
  },

  // Says whether the emoji were the same, and waits for the other side.
  async confirm(same) {
    await sendAll(same ? await verification.confirm() : [verification.cancelWithCode("m.mismatched_sas")]);
    await until(() => verification.isDone() || verification.isCancelled());
    await sync();
    return verification.isDone();
  },

  // Whether the account's keys vouch for a device, as this one sees it.
  async trusts(user, other) {
    await sync();
    return (await machine.getDevice(new UserId(user), new DeviceId(other)))?.isCrossSigningTrusted() ?? false;
  },
};

await sync();
console.log(JSON.stringify(login.device_id));
for await (const line of createInterface({ input: process.stdin })) {
  const [command, ...words] = JSON.parse(line);
  try {
    console.log(JSON.stringify((await commands[command](...words)) ?? null));
  } catch (error) {
    console.log(JSON.stringify({ failed: String(error?.stack ?? error) }));
  }
}
