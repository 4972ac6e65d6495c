#!/usr/bin/env python3
"""toonnx.py GRAPH.json MODEL.onnx OUTPUT...: rewrites a TensorFlow.js graph as ONNX, up to the named nodes.

Channels come first, weights have 32 bits, padding is written as numbers, and sizes change by factors. So the
model accepts pictures of every size that is a multiple of its coarsest step. This script supports only the
operations of the two models that we use, and stops at any other.
"""
import json
import math
import sys
from base64 import b64decode
from pathlib import Path

import numpy
from onnx import TensorProto, helper, numpy_helper, save

CHANNELS_FIRST = [0, 1, 2, 3]
CHANNELS_LAST = [0, 3, 1, 2]  # where the dimensions of ONNX are


def read_weights(path, manifest):
    """Returns the constants by name. The file has them one after the other, mostly as 16-bit numbers."""
    weights = {}
    for group in manifest:
        data = b"".join((path.parent / part).read_bytes() for part in group["paths"])
        position = 0
        for entry in group["weights"]:
            stored = numpy.dtype(entry.get("quantization", entry)["dtype"])
            count = math.prod(entry["shape"])
            numbers = numpy.frombuffer(data, stored, count, position)
            weights[entry["name"]] = numbers.astype(entry["dtype"]).reshape(entry["shape"])
            position += count * stored.itemsize
    return weights


def numbers_for(name, channels, height, width):
    return helper.make_tensor_value_info(name, TensorProto.FLOAT, [1, channels, height, width])


class Converter:
    def __init__(self, path):
        model = json.loads(path.read_text())
        self.sources = {node["name"]: node for node in model["modelTopology"]["node"]}
        self.weights = read_weights(path, model["weightsManifest"])
        self.nodes, self.constants, self.inputs = [], [], []
        self.names = {}  # the ONNX name for each node of the source
        self.order = {}  # where its dimensions are in the source
        self.step = {}  # the width of one of its cells in pixels of the picture
        self.pads = {}  # padding that the next operation takes over

    def constant(self, name, numbers):
        self.constants.append(numpy_helper.from_array(numpy.ascontiguousarray(numbers), name))
        return name

    def add(self, operation, node, inputs, **attributes):
        self.nodes.append(helper.make_node(operation, inputs, [node["name"]], node["name"], **attributes))

    def convert(self, name):
        """Writes the node and everything it needs, unless that was done already. Returns the name of its result."""
        if name in self.names:
            return self.names[name]
        node = self.sources[name]
        inputs = [each for each in node.get("input", []) if each not in self.weights]
        converted = [self.convert(each) for each in inputs]
        if inputs:
            self.order[name] = self.order[inputs[0]]
            self.step[name] = self.step[inputs[0]]
        self.names[name] = name
        write = getattr(self, "write" + node["op"].strip("_"))
        self.names[name] = write(node, converted) or name
        return self.names[name]

    def extents(self, node, attribute):
        """Height and width of an attribute that has all four dimensions, such as the strides."""
        return [int(number) for number in node["attr"][attribute]["list"]["i"][1:3]]

    def writePlaceholder(self, node, _):
        sizes = [int(each["size"]) for each in node["attr"]["shape"]["shape"]["dim"]]
        self.order[node["name"]] = order = CHANNELS_FIRST if sizes[1] == 3 else CHANNELS_LAST
        self.step[node["name"]] = 1
        self.width = sizes[order[3]]
        self.inputs.append(numbers_for(node["name"], 3, self.width, self.width))

    def writeTranspose(self, node, inputs):
        source = self.order[node["input"][0]]
        turn = self.weights[node["input"][1]].tolist()
        self.order[node["name"]] = [turn.index(place) for place in source]
        self.pads[node["name"]] = self.padding(node)
        return inputs[0]

    def writePad(self, node, inputs):
        pads = self.weights[node["input"][1]][self.order[node["name"]]]
        assert not pads[:2].any(), "only the picture's edges can be padded"
        self.pads[node["name"]] = pads[2:, 0].tolist() + pads[2:, 1].tolist()
        return inputs[0]

    writePadV2 = writePad  # before a MaxPool, with numbers that are never the largest

    def padding(self, node):
        return self.pads.get(node["input"][0], [0, 0, 0, 0])

    def convolution(self, node, inputs, weights, groups):
        strides = self.extents(node, "strides")
        self.step[node["name"]] *= strides[0]
        assert b64decode(node["attr"]["padding"]["s"]) == b"VALID" or weights.shape[2:] == (1, 1)
        name = node["name"]
        fused = [b64decode(each) for each in node["attr"].get("fused_ops", {}).get("list", {}).get("s", [])]
        parameters = [inputs[0], self.constant(name + "/weights", weights)]
        if b"BiasAdd" in fused:
            parameters.append(self.constant(name + "/bias", self.weights[node["input"][2]]))
        self.add("Conv", node, parameters, kernel_shape=weights.shape[2:], strides=strides,
                 pads=self.padding(node), group=groups)
        if b"Relu" in fused:
            self.nodes.append(helper.make_node("Relu", [name], [name + "/relu"], name + "/relu"))
            return name + "/relu"

    def writeConv2D(self, node, inputs):
        return self.convolution(node, inputs, self.weights[node["input"][1]].transpose(3, 2, 0, 1), 1)

    writeFusedConv2D = writeConv2D

    def writeFusedDepthwiseConv2dNative(self, node, inputs):
        weights = self.weights[node["input"][1]].transpose(2, 3, 0, 1)
        return self.convolution(node, inputs, weights, weights.shape[0])

    def writeAdd(self, node, inputs):
        if len(inputs) == 1:  # one number for each channel
            bias = self.weights[node["input"][1]].reshape(1, -1, 1, 1)
            inputs.append(self.constant(node["name"] + "/bias", bias))
        self.add("Add", node, inputs)

    writeAddV2 = writeAdd

    def writeRelu(self, node, inputs):
        self.add("Relu", node, inputs)

    def writeLeakyRelu(self, node, inputs):
        self.add("LeakyRelu", node, inputs, alpha=node["attr"]["alpha"]["f"])

    def writeMaxPool(self, node, inputs):
        strides = self.extents(node, "strides")
        self.step[node["name"]] *= strides[0]
        sizes = self.extents(node, "ksize")
        self.add("MaxPool", node, inputs, kernel_shape=sizes, strides=strides, pads=self.padding(node))

    def writeConcatV2(self, node, inputs):
        axis = self.order[node["name"]].index(int(self.weights[node["input"][-1]]))
        self.add("Concat", node, inputs, axis=axis)

    def writeResizeBilinear(self, node, inputs):
        step = self.width // int(self.weights[node["input"][1]][1])
        factor = self.step[node["name"]] / step
        self.step[node["name"]] = step
        factors = self.constant(node["name"] + "/factors", numpy.array([1, 1, factor, factor], "float32"))
        self.add("Resize", node, [inputs[0], "", factors], mode="linear",
                 coordinate_transformation_mode="half_pixel")


def main(source, target, *wanted):
    converter = Converter(Path(source))
    outputs = []
    for end in wanted:
        name = next(name for name in converter.sources if name.endswith(end))
        outputs.append(numbers_for(converter.convert(name), "channels", "height", "width"))
    graph = helper.make_graph(converter.nodes, Path(target).stem, converter.inputs, outputs, converter.constants)
    save(helper.make_model(graph, opset_imports=[helper.make_opsetid("", 11)]), target)


main(*sys.argv[1:])
