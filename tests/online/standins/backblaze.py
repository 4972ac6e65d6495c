#!/usr/bin/env python3
"""Stands in for Backblaze B2 on this machine, with buckets and files that it keeps while it runs.

It prints its port, serves until its standard input ends, and speaks version 1 of the service's interface. What
the service refuses it refuses too. "POST /control" takes {"fail": [status, ...], "retryAfter": seconds,
"expire": true, "delay": seconds, "cut": count, "lose": count of deletions, "nonsense": count, "files": {bucket: {name: text}}, "many":
{bucket: count}, "large": {bucket: {name: size}}} for the requests that follow; "GET /control" tells the calls
since the last such question.
"""

import base64
import bisect
import hashlib
import json
import os
import sys
import threading
import time
import urllib.parse
from http.server import BaseHTTPRequestHandler, ThreadingHTTPServer

KEY_ID, KEY, ACCOUNT = "0012ab34cd56ef7000000001a", "K001/secret+key", "12ab34cd56ef"
FIELDS = {
    "b2_list_buckets": {"accountId": True, "bucketId": False, "bucketName": False, "bucketTypes": False},
    "b2_list_file_names": {"bucketId": True, "startFileName": False, "maxFileCount": False, "prefix": False,
                           "delimiter": False},
    "b2_download_file_by_id": {"fileId": True},
    "b2_delete_file_version": {"fileId": True, "fileName": True},
    "b2_get_file_info": {"fileId": True},
    "b2_get_upload_url": {"bucketId": True},
}


class Refusal(Exception):
    def __init__(self, status, code, message=""):
        super().__init__(message)
        self.reply = {"status": status, "code": code, "message": message}


class File:
    def __init__(self, bucket, name, content, info, sha1=None, size=None):
        self.name, self.content, self.info = name, content, info
        self.size = len(content) if size is None else size  # a large file holds its content again and again
        self.id = "4_z%s_%s" % (bucket, hashlib.sha1(os.urandom(8)).hexdigest())
        self.sha1 = sha1 or hashlib.sha1(content).hexdigest()
        self.uploaded = int(time.time() * 1000)
        self.listed = None

    def record(self, bucket):
        if not self.listed:
            self.listed = json.dumps({
                "accountId": ACCOUNT, "action": "upload", "bucketId": bucket, "fileId": self.id, "fileName": self.name,
                "size": self.size, "contentLength": self.size, "contentSha1": self.sha1,
                "contentType": "application/octet-stream", "fileInfo": self.info, "uploadTimestamp": self.uploaded})
        return self.listed


class Store:
    def __init__(self):
        self.lock = threading.Lock()
        self.buckets = {}  # ID: (name, {file name: File}, sorted names in UTF-8)
        self.token = "4_token_1"
        self.expired = set()
        self.control = {"fail": [], "retryAfter": None, "delay": 0, "cut": 0, "lose": 0, "nonsense": 0}
        self.calls = []

    def bucket(self, name):
        for identity, known in self.buckets.items():
            if known[0] == name:
                return identity
        identity = hashlib.sha1(name.encode()).hexdigest()[:24]
        self.buckets[identity] = (name, {}, [])
        return identity

    def put(self, bucket, file):
        _, files, names = self.buckets[bucket]
        if file.name not in files:
            bisect.insort(names, file.name.encode())
        files[file.name] = file

    def take_orders(self, orders):
        if orders.pop("expire", False):
            self.expired.add(self.token)
        for bucket, files in orders.pop("files", {}).items():
            identity = self.bucket(bucket)
            for name, text in files.items():
                self.put(identity, File(identity, name, text.encode(), {"src_last_modified_millis": "1700000000000"}))
        for bucket, files in orders.pop("large", {}).items():
            for name, size in files.items():
                self.put(self.bucket(bucket), File(self.bucket(bucket), name, bytes(1 << 20), {}, "none", size))
        for bucket, count in orders.pop("many", {}).items():
            identity = self.bucket(bucket)
            for n in range(count):
                name = "folder %03d/part %02d/photo %06d.jpg" % (n // 1000, n // 100 % 10, n)
                self.buckets[identity][1][name] = File(identity, name, b"x",
                                                       {"src_last_modified_millis": "1700000000000"}, "0" * 40)
            self.buckets[identity][2][:] = sorted(name.encode() for name in self.buckets[identity][1])
        self.control.update(orders)


class Handler(BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"
    disable_nagle_algorithm = True
    store = Store()

    def log_message(self, *_):
        pass

    def answer(self, status, body, headers=()):
        self.send_response(status)
        for name, value in headers:
            self.send_header(name, value)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        if self.command != "HEAD":
            self.wfile.write(body)

    def answer_json(self, values, status=200, headers=()):
        text = values if isinstance(values, str) else json.dumps(values)
        self.answer(status, text.encode(), [("Content-Type", "application/json;charset=UTF-8"), *headers])

    def do_GET(self):
        self.serve()

    do_POST = do_HEAD = do_GET

    def serve(self):
        body = self.rfile.read(int(self.headers.get("Content-Length") or 0))
        address = urllib.parse.urlsplit(self.path)
        if address.path == "/control":
            return self.be_told(body)
        control = self.store.control
        time.sleep(control["delay"])
        with self.store.lock:
            self.store.calls.append(address.path.split("/")[-1])
            if control["cut"] > 0:
                control["cut"] -= 1
                self.send_response(200)
                self.send_header("Content-Length", "1000")
                self.end_headers()
                self.wfile.write(b"{")
                self.close_connection = True
                return None
            if control["nonsense"] > 0:
                control["nonsense"] -= 1
                return self.answer(200, b"<html>Welcome to the hotel</html>")
            if control["fail"]:
                status = control["fail"].pop(0)
                pause = [("Retry-After", str(control["retryAfter"]))] if control["retryAfter"] is not None else []
                return self.answer_json({"status": status, "code": "busy", "message": "try again"}, status, pause)
        try:
            return self.call(address, body)
        except Refusal as refusal:
            return self.answer_json(refusal.reply, refusal.reply["status"])

    def be_told(self, body):
        with self.store.lock:
            if self.command == "POST":
                self.store.take_orders(json.loads(body))
            else:
                self.store.calls, calls = [], self.store.calls
                return self.answer_json(calls)
        return self.answer_json({})

    def check_token(self):
        token = self.headers.get("Authorization", "")
        if token in self.store.expired:
            raise Refusal(401, "expired_auth_token", "Authorization token has expired")
        if token != self.store.token:
            raise Refusal(401, "bad_auth_token", "Invalid authorization token")

    def call(self, address, body):
        name = address.path.removeprefix("/b2api/v1/")
        if address.path.startswith("/file/"):
            self.check_token()
            bucket, _, file = urllib.parse.unquote(address.path.removeprefix("/file/")).partition("/")
            return self.send_file(self.store.buckets[self.store.bucket(bucket)][1].get(file))
        if name == "b2_authorize_account":
            return self.authorize()
        self.check_token()
        if name.startswith("upload/"):
            return self.upload(name.removeprefix("upload/"), body)
        if name not in FIELDS:
            raise Refusal(400, "bad_request", "no such call: " + name)
        if self.command == "POST":
            try:
                values = json.loads(body)
            except ValueError:
                raise Refusal(400, "bad_json", "not JSON") from None
        elif name == "b2_download_file_by_id":
            values = dict(urllib.parse.parse_qsl(address.query))
        else:
            raise Refusal(405, "method_not_allowed", "use POST")
        for field in values:
            if field not in FIELDS[name]:
                raise Refusal(400, "bad_request", "unknown field: " + field)
        for field, is_needed in FIELDS[name].items():
            if is_needed and not isinstance(values.get(field), str):
                raise Refusal(400, "bad_request", "required field %s is missing" % field)
        if values.get("bucketId") and values["bucketId"] not in self.store.buckets:
            raise Refusal(400, "bad_bucket_id", "invalid bucketId: " + values["bucketId"])
        return getattr(self, name)(values)

    def authorize(self):
        expected = "Basic " + base64.b64encode(("%s:%s" % (KEY_ID, KEY)).encode()).decode()
        if self.headers.get("Authorization") != expected:
            raise Refusal(401, "unauthorized", "")
        store = self.store
        with store.lock:
            if store.token in store.expired:
                store.token = "4_token_%d" % (len(store.expired) + 1)
        here = "http://" + self.headers["Host"]
        return self.answer_json({
            "accountId": ACCOUNT, "apiUrl": here, "downloadUrl": here, "authorizationToken": store.token,
            "allowed": {"bucketId": None, "bucketName": None, "namePrefix": None, "capabilities": [
                "listBuckets", "listFiles", "readFiles", "writeFiles", "deleteFiles"]},
            "absoluteMinimumPartSize": 5000000, "minimumPartSize": 100000000, "recommendedPartSize": 100000000})

    def b2_list_buckets(self, values):
        if values["accountId"] != ACCOUNT:
            raise Refusal(400, "bad_request", "invalid accountId: " + values["accountId"])
        self.answer_json({"buckets": [
            {"accountId": ACCOUNT, "bucketId": identity, "bucketName": bucket[0], "bucketType": "allPrivate",
             "bucketInfo": {}, "corsRules": [], "lifecycleRules": [], "revision": 1}
            for identity, bucket in self.store.buckets.items()
            if values.get("bucketName") in (None, bucket[0]) and values.get("bucketId") in (None, identity)]})

    def b2_list_file_names(self, values):
        count = values.get("maxFileCount") or 100
        if not isinstance(count, int) or not 0 < count <= 10000:
            raise Refusal(400, "bad_request", "maxFileCount out of range")
        _, files, names = self.store.buckets[values["bucketId"]]
        prefix, delimiter = (values.get("prefix") or "").encode(), (values.get("delimiter") or "").encode()
        found, at = [], bisect.bisect_left(names, max((values.get("startFileName") or "").encode(), prefix))
        if not delimiter and not prefix:  # most questions, and with many files the long ones
            found = [files[name.decode()].record(values["bucketId"]) for name in names[at:at + count]]
            at += len(found)
        while at < len(names) and names[at].startswith(prefix) and len(found) < count:
            end = names[at].find(delimiter, len(prefix)) if delimiter else -1
            if end < 0:
                found.append(files[names[at].decode()].record(values["bucketId"]))
                at += 1
                continue
            folder = names[at][:end + 1]
            found.append(json.dumps({"action": "folder", "fileName": folder.decode(), "fileId": None, "size": 0,
                                     "fileInfo": {}, "uploadTimestamp": 0}))
            at = bisect.bisect_left(names, folder[:-1] + bytes([folder[-1] + 1]))
        following = names[at].decode() if at < len(names) and names[at].startswith(prefix) else None
        self.answer_json('{"files": [%s], "nextFileName": %s}' % (", ".join(found), json.dumps(following)))

    def find(self, identity):
        for _, files, names in self.store.buckets.values():
            for file in files.values():
                if file.id == identity:
                    return file, files, names
        raise Refusal(404, "not_found", "file_id not found: " + identity)

    def b2_download_file_by_id(self, values):
        self.send_file(self.find(values["fileId"])[0])

    def send_file(self, file):
        if not file:
            raise Refusal(404, "not_found", "no such file")
        headers = [("X-Bz-File-Id", file.id), ("X-Bz-File-Name", urllib.parse.quote(file.name)),
                   ("X-Bz-Content-Sha1", file.sha1), ("X-Bz-Upload-Timestamp", str(file.uploaded)),
                   ("Content-Type", "application/octet-stream")]
        headers += [("X-Bz-Info-" + name, urllib.parse.quote(value)) for name, value in file.info.items()]
        if file.size == len(file.content):
            return self.answer(200, file.content, headers)
        self.send_response(200)
        for name, value in [*headers, ("Content-Length", str(file.size))]:
            self.send_header(name, value)
        self.end_headers()
        for start in range(0, file.size, len(file.content)):
            self.wfile.write(file.content[:file.size - start])
        return None

    def b2_get_file_info(self, values):
        self.answer_json(self.find(values["fileId"])[0].record(""))

    def b2_delete_file_version(self, values):
        try:
            file, files, names = self.find(values["fileId"])
        except Refusal:
            file = None
        if not file or file.name != values["fileName"]:
            raise Refusal(400, "file_not_present", "File not present: %(fileName)s %(fileId)s" % values)
        del files[file.name]
        names.remove(file.name.encode())
        if self.store.control["lose"] > 0:
            self.store.control["lose"] -= 1
            self.close_connection = True
        else:
            self.answer_json(values)

    def b2_get_upload_url(self, values):
        self.answer_json({"bucketId": values["bucketId"], "authorizationToken": self.store.token,
                          "uploadUrl": "http://%s/b2api/v1/upload/%s" % (self.headers["Host"], values["bucketId"])})

    def upload(self, bucket, body):
        sha1 = self.headers["X-Bz-Content-Sha1"]
        if sha1 == "hex_digits_at_end":
            body, sha1 = body[:-40], body[-40:].decode()
        if hashlib.sha1(body).hexdigest() != sha1:
            raise Refusal(400, "bad_request", "Checksum did not match data received")
        info = {name[10:].lower(): urllib.parse.unquote(value) for name, value in self.headers.items()
                if name.lower().startswith("x-bz-info-")}
        file = File(bucket, urllib.parse.unquote(self.headers["X-Bz-File-Name"]), body, info)
        self.store.put(bucket, file)
        self.answer_json(file.record(bucket))


if __name__ == "__main__":
    server = ThreadingHTTPServer(("127.0.0.1", int(sys.argv[1]) if len(sys.argv) > 1 else 0), Handler)
    threading.Thread(target=server.serve_forever, daemon=True).start()
    print(server.server_port, flush=True)
    sys.stdin.read()
