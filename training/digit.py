"""The model that reads single digits of rulers and titles, and is unsure of everything else."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import DIGIT, SIDE, layer, stretched, unpack
from trainer import Examples, save_onnx

DIGITS = 10
# From this probability on the engine believes a digit.
BELIEVED = 0.85


class DigitNet(nn.Module):
    def __init__(self):
        super().__init__()
        self.look = nn.Sequential(*layer(3, 16, 2), *layer(16, 32), *layer(32, 48, 2), *layer(48, 48), nn.MaxPool2d(2))
        self.read = nn.Sequential(nn.Flatten(), nn.Dropout(0.1), nn.Linear(48 * 16, 96), nn.ReLU(), nn.Linear(96, DIGITS))

    def forward(self, img):
        return self.read(self.look(img))


class Digit:
    file = 'cellcnn_chipdigit_v4.onnx'
    net = DigitNet
    exporter = 'ruler-digits'
    judged = 9000
    pictures = True
    batch = 64

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=60000, fresh=10)

    def loss(self, net, examples, random):
        cells, (kind, _, number, _, _) = unpack(np.stack(examples.draw(random, self.batch)))
        numbers = net(stretched(cells, random, 0.3).contiguous(memory_format=torch.channels_last))
        read = functional.cross_entropy(numbers, number, reduction='none')
        unsure = -functional.log_softmax(numbers, 1).mean(1)
        return torch.where(kind == DIGIT, read, unsure).mean()

    def figures(self, net, records):
        cells, (kind, _, number, _, _) = unpack(np.stack(records))
        probability, answer = net(cells).softmax(1).max(1)
        digit, believed = kind == DIGIT, probability >= BELIEVED
        share = lambda hits, among: round(100 * hits[among].float().mean().item(), 2)
        return {
            'digits believed': share(believed, digit),
            'believed digits read right': share(answer == number, digit & believed),
            'other characters taken for a digit': share(believed, ~digit),
        }

    def save(self, net, path):
        save_onnx(net, torch.zeros(2, 3, SIDE, SIDE), path, input_names=['img'], output_names=['num'],
                  dynamic_axes={'img': {0: 'cells'}, 'num': {0: 'cells'}})
